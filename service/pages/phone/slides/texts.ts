/*
 * Texts of the slides panel in Chinese and English: marks on a slide, and the buttons that steer
 * the show.
 */
import { defineTexts } from '../texts'

export const texts = defineTexts(
  {
    notReady: '这一页还在上传…',
    unclear: '不懂',
    favourite: '收藏',
    start: '开始放映',
    previous: '上一页',
    next: '下一页',
    end: '结束放映',
  },
  {
    notReady: 'This slide is still uploading…',
    unclear: 'Unclear',
    favourite: 'Favorite',
    start: 'Start the show',
    previous: 'Previous',
    next: 'Next',
    end: 'End the show',
  },
)
