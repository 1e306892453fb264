/** What the web site's help centre explains, by subject. */
export interface Question {
  id: number
  category_id: number
  title: string
}

const desktopClient = 38
const studentPhones = 21

const titles: [category: number, title: string][] = [
  [desktopClient, '如何开启授课？'],
  [desktopClient, '学生怎样加入课堂？'],
  [studentPhones, '手机上收不到课堂推送怎么办？'],
  [desktopClient, 'PowerPoint 中看不到 Lumora 插件怎么办？'],
  [desktopClient, '怎样给幻灯片添加习题并在课上发送？'],
  [desktopClient, '课上发送的习题，学生收不到怎么办？'],
  [desktopClient, '弹幕和投稿如何开启、关闭和投屏？'],
  [studentPhones, '如何修改姓名和学号？'],
  [desktopClient, '授课时软件卡顿或闪退怎么办？'],
  [desktopClient, '如何切换服务器？'],
  [desktopClient, '课后在哪里查看课堂报告和考勤？'],
]

const questions = titles.map(([category_id, title], n): Question => ({ id: 301 + n, category_id, title }))

export interface Search {
  category?: number
  newestFirst: boolean
  page: number
  perPage: number
}

export function findQuestions({ category, newestFirst, page, perPage }: Search): Question[] {
  const found = questions.filter(question => category === undefined || question.category_id === category)
  if (newestFirst) found.reverse()
  return found.slice((page - 1) * perPage, page * perPage)
}
