/*
 * Connects the question pages to their windows and, on macOS, to the add-in that parses slides and
 * inserts questions. Requests to lumo.macAddin do nothing while there is none.
 */
import { isMac } from '@/shared/platform'
import { writeFile } from 'node:fs/promises'
import { lumo } from '../lumo'
import { plainFileName } from '../plain-file-name'
import { aiProblemTipWindow } from '../windows/ai-problem-tip-window'
import { aiProblemsMacWindow } from '../windows/ai-problems-mac-window'
import { aiProblemsWindow } from '../windows/ai-problems-window'
import { taskStopped } from '../windows/question-window'
import { listen } from './answer'

export function answerAIProblems(): void {
  listen('ai-problems-ready', () => (isMac() ? aiProblemsMacWindow : aiProblemsWindow).ready())
  listen('close-ai-problems', () => aiProblemsWindow.close())
  listen('ai-problems-stopped', taskStopped)
  listen('save-slides-markdown', async ({ name, markdown }) => {
    // The name is appended directly, so any separator has to be part of logFilePath already.
    // Without that path nothing is written.
    if (lumo.logFilePath) await writeFile(`${lumo.logFilePath}${plainFileName(name)}.md`, markdown)
  })

  // The last path stands in only when the page leaves localPath undefined; if that is empty too,
  // nothing is parsed.
  listen('ai-problem-run-parse-slides', ({ localPath = aiProblemsMacWindow.lastPath() }) => {
    if (localPath) lumo.macAddin?.parseSlides(localPath)
  })
  listen('ai-problem-run-parse-slide', ({ index }) => index && lumo.macAddin?.parseSlide(index))
  listen('ai-problem-clear-cache', () => lumo.macAddin?.clearParseCache())
  listen(
    'ai-problem-insert-questions',
    ({ questions }) => questions && lumo.macAddin?.insertQuestions(questions),
  )
  listen('close-ai-problem-mac', () => aiProblemsMacWindow.close())
  listen('ai-problem-tip-ready', () => aiProblemTipWindow.updateProgress())
  listen('close-ai-problem-tip', () => aiProblemTipWindow.close())
}
