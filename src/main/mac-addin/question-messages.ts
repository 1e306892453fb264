/*
 * Hands the add-in's question messages to two windows, without keeping any state: they open the
 * question window, feed it cards, a slide or progress, or show an insertion's report in the other.
 */
import type { FromMacAddin } from '@/shared/addin-messages'
import { aiProblemTipWindow } from '../windows/ai-problem-tip-window'
import { aiProblemsMacWindow } from '../windows/ai-problems-mac-window'

/** The add-in's messages for the question window and for the one that shows an insertion's progress. */
export const questionMessages = {
  onekeysetquestions: ({ path }: FromMacAddin<'onekeysetquestions'>) => aiProblemsMacWindow.show(path),
  // `cards` is JSON text, so malformed text throws here and nothing is sent.
  onekeyrunparse_slides: ({ cards }: FromMacAddin<'onekeyrunparse_slides'>) =>
    aiProblemsMacWindow.send('ai-problem-cards-info', JSON.parse(cards)),
  onekeyrunparse_slide: ({ slide }: FromMacAddin<'onekeyrunparse_slide'>) =>
    aiProblemsMacWindow.send('ai-problem-slide-info', JSON.parse(slide)),
  onekeyprogress: (progress: FromMacAddin<'onekeyprogress'>) =>
    aiProblemsMacWindow.send('ai-problem-parse-progress', progress),
  insertquesresult: (report: FromMacAddin<'insertquesresult'>) => aiProblemTipWindow.show(report),
}
