import type { Area } from '../core/area'
import { aiAgents } from './ai-agents'
import { analysis } from './analysis'
import { boards } from './boards'
import { captcha } from './captcha'
import { classrooms } from './classrooms'
import { cloudDocuments } from './cloud-documents'
import { serviceConsole } from './console'
import { coursewareLibrary } from './courseware-library'
import { danmu } from './danmu'
import { directorLessons } from './director-lessons'
import { directorSchemes } from './director-schemes'
import { emoji } from './emoji'
import { exerciseLibrary } from './exercise-library'
import { groups } from './groups'
import { home } from './home'
import { lessonSummary } from './lesson-summary'
import { lessons } from './lessons'
import { live } from './live'
import { liveLayouts } from './live-layouts'
import { mediaLibrary } from './media-library'
import { meeting } from './meeting'
import { members } from './members'
import { papers } from './papers'
import { pens } from './pens'
import { people } from './people'
import { phone } from './phone'
import { pictures } from './pictures'
import { posts } from './posts'
import { presentations } from './presentations'
import { problems } from './problems'
import { questionGeneration } from './question-generation'
import { redPackets } from './red-packets'
import { recordings } from './recordings'
import { reservations } from './reservations'
import { reviews } from './reviews'
import { settings } from './settings'
import { sfu } from './sfu'
import { shortAnswers } from './short-answers'
import { signIn } from './sign-in'
import { simulatedClass } from './simulated-class'
import { speech } from './speech'
import { studyTasks } from './study-tasks'
import { tencentMeeting } from './tencent-meeting'
import { timeline } from './timeline'
import { uploadedDecks } from './uploaded-decks'
import { uploads } from './uploads'
import { videoSites } from './video-sites'
import { webSite } from './web-site'
import { wordClouds } from './word-clouds'

/** Every area of the service. A new one is a folder beside this file and a line here. */
export const areas: Area[] = [
  // Seeded first, because the others refer to them.
  people,
  classrooms,
  lessons,
  tencentMeeting,

  aiAgents,
  analysis,
  boards,
  captcha,
  cloudDocuments,
  coursewareLibrary,
  danmu,
  directorLessons,
  directorSchemes,
  emoji,
  exerciseLibrary,
  groups,
  home,
  lessonSummary,
  live,
  liveLayouts,
  mediaLibrary,
  meeting,
  members,
  papers,
  pens,
  phone,
  pictures,
  posts,
  presentations,
  problems,
  questionGeneration,
  redPackets,
  recordings,
  reservations,
  reviews,
  serviceConsole,
  settings,
  sfu,
  shortAnswers,
  signIn,
  simulatedClass,
  speech,
  studyTasks,
  timeline,
  uploadedDecks,
  uploads,
  videoSites,
  webSite,
  wordClouds,
]
