/*
 * Texts of the problems panel in Chinese and English. `types` is keyed by the number of the
 * problem type, so 3 gives "Vote", and a new type needs an entry in both languages.
 */
import { defineTexts } from '../texts'

export const texts = defineTexts(
  {
    types: { 1: '单选题', 2: '多选题', 3: '投票', 4: '填空题', 5: '主观题' },
    inTeams: '小组作答',
    blank: '填空',
    write: '写下你的答案',
    submit: '提交',
    done: '已提交',
    over: '作答时间结束',
    noLimit: '不限时',
    failed: '提交失败，请重试',
  },
  {
    types: {
      1: 'Single choice',
      2: 'Multiple choice',
      3: 'Vote',
      4: 'Fill in the blanks',
      5: 'Short answer',
    },
    inTeams: 'in teams',
    blank: 'Blank',
    write: 'Write your answer',
    submit: 'Submit',
    done: 'Submitted',
    over: 'Time is up',
    noLimit: 'No time limit',
    failed: "That wasn't submitted, please try again",
  },
)
