/*
 * Texts of the answer key panel in Chinese and English, following the phone's language.
 */
import { defineTexts } from '../texts'

export const texts = defineTexts(
  { title: '答案解析', answer: '正确答案', show: '投屏答案解析', close: '取消投屏' },
  { title: 'Answer key', answer: 'Correct answer', show: 'Project the answer key', close: 'Stop projecting' },
)
