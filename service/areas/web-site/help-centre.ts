/** What the web site's help centre explains, by subject. */
export interface Question {
  id: number
  category_id: number
  title: string
}

const desktopClient = 38
const studentPhones = 21

/**
 * The position decides the id, so a new question belongs at the end: a row put in between would
 * shift the ids after it.
 */
const titles: [category: number, chinese: string, english: string][] = [
  [desktopClient, '如何开启授课？', 'How do I start a lesson?'],
  [desktopClient, '学生怎样加入课堂？', 'How do students join my lesson?'],
  [studentPhones, '手机上收不到课堂推送怎么办？', "Why doesn't my phone get lesson notifications?"],
  [
    desktopClient,
    'PowerPoint 中看不到 Lumora 插件怎么办？',
    "Why can't I see the Lumora add-in in PowerPoint?",
  ],
  [
    desktopClient,
    '怎样给幻灯片添加习题并在课上发送？',
    'How do I add a question to a slide and send it in class?',
  ],
  [desktopClient, '课上发送的习题，学生收不到怎么办？', "Why don't students receive the question I sent?"],
  [
    desktopClient,
    '弹幕和投稿如何开启、关闭和投屏？',
    'How do I turn danmu and posts on or off, and show them on screen?',
  ],
  [studentPhones, '如何修改姓名和学号？', 'How do I change my name and student number?'],
  [
    desktopClient,
    '授课时软件卡顿或闪退怎么办？',
    'What can I do if Lumora is slow or crashes during a lesson?',
  ],
  [desktopClient, '如何切换服务器？', 'How do I switch servers?'],
  [
    desktopClient,
    '课后在哪里查看课堂报告和考勤？',
    'Where do I find the lesson report and attendance after class?',
  ],
]

export interface Search {
  /**
   * Left undefined, it lets every category through.
   */
  category?: number
  english: boolean
  newestFirst: boolean
  /**
   * Counted from 1.
   */
  page: number
  perPage: number
}

/**
 * Filters and orders before it cuts out the page, so that pages count only the questions that
 * match.
 */
export function findQuestions({ category, english, newestFirst, page, perPage }: Search): Question[] {
  // Ids are given before the filter, so a question has the same id in every search. The eleven
  // rows get 301 to 311.
  const questions = titles.map(([category_id, zh, en], n) => ({
    id: 301 + n,
    category_id,
    title: english ? en : zh,
  }))
  const found = questions.filter(question => category === undefined || question.category_id === category)
  // Reverses the filtered copy and leaves `titles` alone. The two phone questions, 303 and 308,
  // then come as 308, 303.
  if (newestFirst) found.reverse()
  // Page 2 with 5 per page takes positions 5 to 9. A page past the end is empty.
  return found.slice((page - 1) * perPage, page * perPage)
}
