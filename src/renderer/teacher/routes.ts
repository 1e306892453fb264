/*
 * Maps the hash paths of the teacher and student windows to pages that are loaded on demand. Most
 * records are built by `route`, and two lists of them hang below `/teacher` and `/student`, so
 * that opening such a page keeps the lesson's own record matched. The unknown-path guard relies on
 * this nesting: it looks for those two parents among the current records to tell whether a lesson
 * is open. The finished table goes to the router, which is then handed to the page tracking.
 */
import { trackPageViews } from '@/renderer/common/track-reporter'
import { createRouter, createWebHashHistory, type RouteComponent, type RouteRecordRaw } from 'vue-router'
import { galleryRoutes } from './gallery/routes'

/**
 * A loader may resolve to a component or to a module with a default export, which is what
 * importing a `.vue` file gives. vue-router calls it when the page is first visited, so a page
 * that is never opened is never fetched by its route.
 */
type Page = () => Promise<RouteComponent | { default: RouteComponent }>

/**
 * Rendered for both `/` and `/index`. Only the record of `/index` has a child, so the director
 * guide opens inside the home page under that parent.
 */
const home: Page = () => import('./home/home.vue')
/**
 * Used by the named `/nonsupport` page and by the record for unknown paths.
 */
const nonsupport: Page = () => import('@/renderer/ui/nonsupport.vue')
/**
 * Shared by two parents. The child paths are the same but relative, giving
 * `/ai-problems/bind-phone-number` and `/ai-problems-macos/bind-phone-number`. The route names
 * differ because vue-router requires them to be unique: a second record with the same name would
 * replace the first.
 */
const bindPhone: Page = () => import('./ai-problems/bind-phone-number.vue')
/**
 * Serves the sharing options of both the teacher and the student. Each has its own record, so that
 * either opens below its own lesson page.
 */
const capturer: Page = () => import('@/renderer/features/meeting/share/capturer.vue')

/** The main process, the add-in and other pages use these names. */
const route = (
  path: string,
  name: string,
  component: Page,
  children: RouteRecordRaw[] = [],
): RouteRecordRaw => ({
  path,
  name,
  component,
  children,
})

/** Shown over the running lesson: a child route with an absolute path still renders in its parent's outlet. */
const lessonPages = [
  route(
    '/problem-select-time',
    'problemSelectTime',
    () => import('./problems/sending/problem-select-time.vue'),
  ),
  route('/unlockproblem', 'unlockProblem', () => import('./problems/sending/lesson-unlockproblem.vue')),
  route(
    '/objectiveresult/:problemid',
    'objectiveresult',
    () => import('./problems/result/objective-result.vue'),
  ),
  route(
    '/subjectiveresult/:problemid',
    'subjectiveresult',
    () => import('./short-answers/subjective-result.vue'),
  ),
  route(
    '/subjectivedetail/:problemid',
    'subjectivedetail',
    () => import('./short-answers/subjective-detail.vue'),
  ),
  route('/wordcloud', 'wordcloud', () => import('./responses/word-cloud/lesson-wordcloud.vue')),
  route('/wordclouddanmu', 'wordclouddanmu', () => import('./responses/word-cloud/cloud-danmus-detail.vue')),
  route('/wordcloudpost', 'wordcloudpost', () => import('./responses/word-cloud/cloud-posts-detail.vue')),
  route('/rollcall', 'rollcall', () => import('./members/rollcall/classic/rollcall-page.vue')),
  route('/contributions', 'contributions', () => import('./responses/posts/lesson-contributions.vue')),
  route('/contribution/:id', 'contributionDetail', () => import('./responses/posts/lesson-contribution.vue')),
  route('/danmus', 'danmus', () => import('./responses/danmu/danmu-list-page.vue')),
  route('/sharingoptions', 'sharingOptions', capturer),
  route('/board', 'tboard', () => import('./board/lesson-board.vue')),
  route('/quizresult/:quizid', 'quizResult', () => import('./papers/quiz-result.vue')),
  route('/thumbnail', 'thumbnail', () => import('./presenter/thumbnail.vue')),
  route('/paperlist', 'paperlist', () => import('./papers/paper-list.vue')),
  route('/txmeet', 'txmeet', () => import('./tencent-meeting/lesson-txmeet.vue')),
  route('/analysisscreen/:prob', 'analysis-screen', () => import('./analysis/analysis-screen.vue')),
  route(
    '/subject-digital-pen/:problemid',
    'subject-digital-pen',
    () => import('./pens/subject/digital-pen-subject.vue'),
  ),
  route('/screen-source', 'screen-source', () => import('./tencent-meeting/screen-scource.vue')),
  route('/live-screen-options', 'live-screen-options', () => import('./live/devices/screen-options.vue')),
  route('/summary', 'summary', () => import('./summary/summary-page.vue')),
  route(
    '/instruction-task-detail/:taskid',
    'instruction-task-detail',
    () => import('./study-tasks/instruction-task-detail.vue'),
  ),
]

/** The pages of the student's cards. `index` is the card's position in the timeline. */
const studentPages = [
  route('/student/ppt/:index', 'ppt-page', () => import('./student/activities/slide/lesson-ppt.vue')),
  route(
    '/student/exercise/:index',
    'exercise-page',
    () => import('./student/activities/exercise/exercise-page.vue'),
  ),
  route(
    '/student/subjective/:index',
    'subjective-page',
    () => import('./student/activities/subjective/subjective-page.vue'),
  ),
  route('/student/blank/:index', 'blank-page', () => import('./student/activities/blank/blanks-page.vue')),
  route(
    '/student/hongbao/:index',
    'hongbao',
    () => import('./student/activities/hongbao/student-hongbao.vue'),
  ),
  route(
    '/student/subjective_share/:index',
    'subjective-share',
    () => import('./student/activities/shared/subjective-share.vue'),
  ),
  route(
    '/student/submission_share/:index',
    'submission-detail',
    () => import('./student/activities/shared/submission-detail-page.vue'),
  ),
  route(
    '/student/analysis/:index',
    'analysis',
    () => import('./student/activities/analysis/problem-analysis.vue'),
  ),
  route('/student/board/:index', 'board', () => import('./student/activities/board/lesson-board.vue')),
  route(
    '/student/webview/:index',
    'stu-webview',
    () => import('./student/activities/webview/student-card-webview.vue'),
  ),
  route(
    '/student/evaluation/:index',
    'mutual-evaluation',
    () => import('./student/activities/evaluation/mutual-evaluation.vue'),
  ),
  route('/student/quiz/:index', 'quiz', () => import('./student/activities/quiz/quiz-page.vue')),
  route('/stusharingoptions', 'stusharingOptions', capturer),
  route('/student/bind', 'bind-txmeet', () => import('./tencent-meeting/meeting-bind.vue')),
]

/**
 * A page that must leave the lesson in place belongs in `lessonPages` or `studentPages`, not here.
 * Going from `/board` to `/danmus` keeps `teacher` matched, whereas going from `/board` to
 * `/setting` drops it. The order of the entries does not decide which one matches, since
 * vue-router ranks paths by how specific they are; the catch-all therefore loses to every concrete
 * path wherever it stands.
 */
const routes: RouteRecordRaw[] = [
  route('/', 'home', home),
  route('/index', 'index', home, [
    route('/director-guide', 'director-guide', () => import('./home/director-guide/director-guide.vue')),
  ]),
  route('/login', 'login', () => import('./login/login.vue')),
  route('/setting', 'setting', () => import('./settings/device-settings.vue')),
  route('/aboutus', 'aboutus', () => import('./settings/about.vue')),
  route('/regular-set', 'regularSet', () => import('./settings/settings.vue')),
  route('/class-opening', 'classOpening', () => import('./opening/class-opening.vue')),
  route('/help', 'help', () => import('./settings/help.vue')),
  route('/preset', 'preset', () => import('./live/preset/live-setting-preset.vue')),
  route('/live-preview', 'live-preview', () => import('./live/preview/live-preview.vue')),
  route('/virtual-background', 'virtual-background', () => import('./live/floating-camera/live-avatar.vue')),
  route('/thank', 'thank', () => import('./settings/thank.vue')),
  route('/teacher', 'teacher', () => import('./lesson/teacher-index.vue'), lessonPages),
  route('/problem', 'addin-problem', () => import('./authoring/problem/addin-problem.vue')),
  route('/mooc', 'addin-mooc', () => import('./authoring/media/addin-mooc.vue'), [
    route('/preview/:id', 'mooc-preview', () => import('./authoring/media/mooc-preview.vue')),
  ]),
  route('/webvideo', 'addin-webvideo', () => import('./authoring/web-video/web-video.vue')),
  route('/upload-cards', 'addin-upload-cards', () => import('./authoring/upload/addin-libs.vue')),
  route('/user', 'addin-user', () => import('./authoring/account/addin-user.vue')),
  route('/ai-problems', 'ai-problems', () => import('./ai-problems/ai-problems.vue'), [
    route('bind-phone-number', 'bind-phone-number', bindPhone),
  ]),
  route('/ai-problems-macos', 'ai-problems-macos', () => import('./ai-problems/ai-problems-macos.vue'), [
    route('bind-phone-number', 'bind-phone-number-macos', bindPhone),
  ]),
  route('/mac-problem-tip', 'mac-problem-tip', () => import('./ai-problems/problems-tip.vue')),
  route('/ai-protocol', 'ai-protocol', () => import('./ai-problems/ai-protocol.vue')),
  route('/exerciselib', 'exerciselib', () => import('@/renderer/features/exercises/exercise-library.vue')),
  route('/webview', 'webview', () => import('./authoring/webview.vue')),
  route('/danmulive', 'danmuLive', () => import('./responses/danmu/danmu-live.vue')),
  route('/laser', 'laser', () => import('./tools/pointer/lesson-laser-pointer.vue')),
  route('/screenshot', 'screenshot', () => import('./tools/lesson-screenshot.vue')),
  route('/student', 'student', () => import('./student/student-page.vue'), studentPages),
  route('/studentv2', 'student-v2', () => import('./student/web-lesson/student-v2-page.vue')),
  route('/nonsupport', 'nonsupport', nonsupport),
  ...galleryRoutes,
  {
    path: '/:unknown(.*)*',
    component: nonsupport,
    // The first argument is the target and the second the page being left. From `/board` the
    // matched records are `teacher` and `tboard`, so the result is `false` and the navigation is
    // cancelled. From `/login`, or when the window starts on an unknown path and nothing is
    // matched yet, it redirects. As the guard never lets the navigation through, this record's own
    // component is not rendered. Renaming the `teacher` or `student` route means changing this
    // check too.
    beforeEnter({ path }, { matched }) {
      console.error('No such page:', path)
      // It would take the place of a running lesson.
      return matched.some(({ name }) => name === 'teacher' || name === 'student') ? false : '/nonsupport'
    },
  },
]

/**
 * With hash history the path lives behind the `#`, so changing pages never requests another
 * document, and a reload needs no server that knows these paths.
 */
export const router = createRouter({
  history: createWebHashHistory(),
  routes,
  // A saved position exists only when moving back or forward through the history. Any other
  // navigation starts at the top left. This scrolls the window itself, not scrollable elements
  // inside a page.
  scrollBehavior: (_to, _from, savedPosition) => savedPosition ?? { left: 0, top: 0 },
})

// Runs once, when this module is first loaded, so the tracking has the router before an importing
// module can navigate with it.
trackPageViews(router)
