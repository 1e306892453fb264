/*
 * Texts of the short answers panel in Chinese and English. `anonymous` and `picture` are complete
 * labels, with no placeholders to fill in.
 */
import { defineTexts } from '../texts'

export const texts = defineTexts(
  {
    shared: '老师分享了答案',
    anonymous: '匿名',
    answers: '主观题答案',
    newest: '查看最新答案',
    nothing: '还没有学生作答',
    show: '投屏',
    close: '取消投屏',
    picture: '[图片]',
  },
  {
    shared: 'The teacher shared an answer',
    anonymous: 'Anonymous',
    answers: 'Short answers',
    newest: 'Show the newest answers',
    nothing: 'Nobody has answered yet',
    show: 'Project',
    close: 'Stop projecting',
    picture: '[Picture]',
  },
)
