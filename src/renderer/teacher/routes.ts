import { trackPageViews } from '@/renderer/common/track-reporter'
import { createRouter, createWebHashHistory, type RouteComponent, type RouteRecordRaw } from 'vue-router'
import { galleryRoutes } from './gallery/routes'

type Page = () => Promise<RouteComponent | { default: RouteComponent }>

const home: Page = () => import('./home/home.vue')
const nonsupport: Page = () => import('@/renderer/ui/nonsupport.vue')
const bindPhone: Page = () => import('./ai-problems/bind-phone-number.vue')
const capturer: Page = () => import('@/renderer/features/meeting/share/capturer.vue')

/**
 * A named route, as used by the main process, the add-in and other pages. Without a component it shows the
 * "unsupported" page; add the component here once it is built.
 */
function route(path: string, name: string, page?: Page, children?: RouteRecordRaw[]): RouteRecordRaw {
  return page
    ? { path, name, component: page, children: children ?? [] }
    : { path, name, redirect: '/nonsupport' }
}

/**
 * Shown over the running lesson: a child route with an absolute path still renders in its parent's outlet.
 */
const lessonPage = (path: string, name: string, page = nonsupport) => route(path, name, page)

const lessonPages = [
  lessonPage(
    '/problem-select-time',
    'problemSelectTime',
    () => import('./problems/sending/problem-select-time.vue'),
  ),
  lessonPage('/unlockproblem', 'unlockProblem', () => import('./problems/sending/lesson-unlockproblem.vue')),
  lessonPage(
    '/objectiveresult/:problemid',
    'objectiveresult',
    () => import('./problems/result/objective-result.vue'),
  ),
  lessonPage(
    '/subjectiveresult/:problemid',
    'subjectiveresult',
    () => import('./short-answers/subjective-result.vue'),
  ),
  lessonPage(
    '/subjectivedetail/:problemid',
    'subjectivedetail',
    () => import('./short-answers/subjective-detail.vue'),
  ),
  lessonPage('/wordcloud', 'wordcloud', () => import('./responses/word-cloud/lesson-wordcloud.vue')),
  lessonPage(
    '/wordclouddanmu',
    'wordclouddanmu',
    () => import('./responses/word-cloud/cloud-danmus-detail.vue'),
  ),
  lessonPage(
    '/wordcloudpost',
    'wordcloudpost',
    () => import('./responses/word-cloud/cloud-posts-detail.vue'),
  ),
  lessonPage('/rollcall', 'rollcall', () => import('./members/rollcall/classic/rollcall-page.vue')),
  lessonPage('/contributions', 'contributions', () => import('./responses/posts/lesson-contributions.vue')),
  lessonPage(
    '/contribution/:id',
    'contributionDetail',
    () => import('./responses/posts/lesson-contribution.vue'),
  ),
  lessonPage('/danmus', 'danmus', () => import('./responses/danmu/danmu-list-page.vue')),
  lessonPage('/sharingoptions', 'sharingOptions', capturer),
  lessonPage('/board', 'tboard', () => import('./board/lesson-board.vue')),
  lessonPage('/quizresult/:quizid', 'quizResult', () => import('./papers/quiz-result.vue')),
  lessonPage('/thumbnail', 'thumbnail', () => import('./presenter/thumbnail.vue')),
  lessonPage('/paperlist', 'paperlist', () => import('./papers/paper-list.vue')),
  lessonPage('/txmeet', 'txmeet', () => import('./tencent-meeting/lesson-txmeet.vue')),
  lessonPage('/analysisscreen/:prob', 'analysis-screen', () => import('./analysis/analysis-screen.vue')),
  lessonPage(
    '/free-exercises-digital-pen',
    'free-exercises-digital-pen',
    () => import('./pens/free-exercise/free-exercises-digital-pen.vue'),
  ),
  lessonPage(
    '/subject-digital-pen/:problemid',
    'subject-digital-pen',
    () => import('./pens/subject/digital-pen-subject.vue'),
  ),
  lessonPage('/screen-source', 'screen-source', () => import('./tencent-meeting/screen-scource.vue')),
  lessonPage(
    '/live-screen-options',
    'live-screen-options',
    () => import('./live/devices/screen-options.vue'),
  ),
  lessonPage('/summary', 'summary', () => import('./summary/summary-page.vue')),
  lessonPage('/lesson-nonsupport', 'lesson-nonsupport'),
  lessonPage(
    '/instruction-task-detail/:taskid',
    'instruction-task-detail',
    () => import('./study-tasks/instruction-task-detail.vue'),
  ),
]

/** The pages of the student's cards. `index` is the card's position in the timeline. */
const studentPages = [
  lessonPage('/student/ppt/:index', 'ppt-page', () => import('./student/activities/slide/lesson-ppt.vue')),
  lessonPage(
    '/student/exercise/:index',
    'exercise-page',
    () => import('./student/activities/exercise/exercise-page.vue'),
  ),
  lessonPage(
    '/student/subjective/:index',
    'subjective-page',
    () => import('./student/activities/subjective/subjective-page.vue'),
  ),
  lessonPage(
    '/student/blank/:index',
    'blank-page',
    () => import('./student/activities/blank/blanks-page.vue'),
  ),
  lessonPage(
    '/student/hongbao/:index',
    'hongbao',
    () => import('./student/activities/hongbao/student-hongbao.vue'),
  ),
  lessonPage(
    '/student/subjective_share/:index',
    'subjective-share',
    () => import('./student/activities/shared/subjective-share.vue'),
  ),
  lessonPage(
    '/student/submission_share/:index',
    'submission-detail',
    () => import('./student/activities/shared/submission-detail-page.vue'),
  ),
  lessonPage(
    '/student/analysis/:index',
    'analysis',
    () => import('./student/activities/analysis/problem-analysis.vue'),
  ),
  lessonPage('/student/board/:index', 'board', () => import('./student/activities/board/lesson-board.vue')),
  lessonPage(
    '/student/webview/:index',
    'stu-webview',
    () => import('./student/activities/webview/student-card-webview.vue'),
  ),
  lessonPage(
    '/student/evaluation/:index',
    'mutual-evaluation',
    () => import('./student/activities/evaluation/mutual-evaluation.vue'),
  ),
  lessonPage('/student/quiz/:index', 'quiz', () => import('./student/activities/quiz/quiz-page.vue')),
  lessonPage('/stusharingoptions', 'stusharingOptions', capturer),
  lessonPage('/student/bind', 'bind-txmeet', () => import('./tencent-meeting/meeting-bind.vue')),
]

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
  { path: '/:unknown(.*)*', redirect: '/nonsupport' },
]

export const router = createRouter({
  history: createWebHashHistory(),
  routes,
  scrollBehavior: (_to, _from, savedPosition) => savedPosition ?? { left: 0, top: 0 },
})

trackPageViews(router)
