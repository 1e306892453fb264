/*
 * Texts of the quiz panel in Chinese and English, from the start of a quiz to its score. Both
 * objects need the same keys, or type checking fails.
 */
import { defineTexts } from '../texts'

export const texts = defineTexts(
  {
    quiz: '试卷',
    start: '开始答题',
    handIn: '交卷',
    handedIn: '已交卷',
    finished: '老师已收卷',
    score: '得分',
    show: '投屏结果',
    close: '取消投屏',
    failed: '没有成功，请重试',
  },
  {
    quiz: 'Quiz',
    start: 'Start',
    handIn: 'Hand in',
    handedIn: 'Handed in',
    finished: 'The quiz has been collected',
    score: 'Score',
    show: 'Project the result',
    close: 'Stop projecting',
    failed: "That didn't work, please try again",
  },
)
