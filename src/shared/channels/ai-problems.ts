import type { FromAddin } from '../addin-messages'
import type {
  CoursewareProgress,
  CoursewareSlide,
  CoursewareSlides,
  InsertionReport,
} from '../records/questions'

/** The windows of question generation. On Windows the page also talks to the add-in itself. */
export interface Channels {
  sends: {
    /** The page listens; what has waited for it follows. */
    'ai-problems-ready': void
    'close-ai-problems': void
    /** The answer to `ai-problems-stop-tasks`. */
    'ai-problems-stopped': void
    /** Keeps what was read from a presentation with the logs. */
    'save-slides-markdown': { name: string; markdown: string }

    // macOS: the main process runs PowerPoint's macros for the page.
    /** Reads all slides of a presentation. */
    'ai-problem-run-parse-slides': { localPath?: string }
    /** Reads one slide, counted from 1. */
    'ai-problem-run-parse-slide': { index: number }
    'ai-problem-clear-cache': void
    /** `questions` is JSON text of `InsertedQuestion[]`. */
    'ai-problem-insert-questions': { questions: string }
    'close-ai-problem-mac': void
    'ai-problem-tip-ready': void
    'close-ai-problem-tip': void
  }
  notices: {
    /** Starts again with another presentation. The path is percent-encoded. */
    'ai-problems-file': { path: string }
    'ai-problems-stop-tasks': void
    /** JSON text of `CoursewareSlides`. */
    'ai-problems-update': FromAddin<'onekeysetquestions'>['cards']
    'ai-problems-update-progress': CoursewareProgress

    // macOS
    /** The slides without their contents. */
    'ai-problem-cards-info': CoursewareSlides
    'ai-problem-slide-info': CoursewareSlide
    'ai-problem-parse-progress': CoursewareProgress
    'ai-problems-tip-msg': InsertionReport
  }
}
