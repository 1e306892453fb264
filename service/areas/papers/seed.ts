/*
 * Fills the paper library with sample folders and papers for three teachers. Questions are written
 * as compact lines, parsed once when the module loads, and arranged in shelves by teacher name.
 * Seeding walks each shelf, makes a folder at its first mention and files the papers under it. The
 * teachers must exist by then, because they are looked up by name.
 */
import type { World } from '../../core/world'
import { personNamed } from '../people/seed'
import { libraryOf, type Question } from './papers'

const day = 24 * 60 * 60 * 1000

/** Each line is "question | option | option…", with an asterisk before the right option. */
const questionsOf = (...lines: string[]): Question[] =>
  lines.map(line => {
    // The separator includes its spaces, so a body such as "|x| 在 0 处" keeps its own bars.
    const [body = '', ...options] = line.split(' | ')
    // Counted from 0 among the options alone: "焦耳 | *牛顿 | 瓦特" gives 1.
    const answer = options.findIndex(option => option.startsWith('*'))
    // Without an asterisk the index is -1 and the question gets no `answer` key at all, which
    // marks it as having no right option.
    return { body, options: options.map(option => option.replace('*', '')), ...(answer >= 0 && { answer }) }
  })

const mechanics = questionsOf(
  '力的国际单位是 | 焦耳 | *牛顿 | 瓦特',
  '惯性的大小只取决于 | *质量 | 速度 | 受力',
  '自由落体 2 秒后的速度约为 | 10 m/s | *20 m/s | 40 m/s',
  '匀速圆周运动中不变的是 | 速度 | 加速度 | *角速度',
  '速度加倍，动能变为 | 2 倍 | *4 倍 | 8 倍',
  '系统动量守恒的条件是 | *合外力为零 | 没有摩擦 | 机械能守恒',
  '单摆的周期与什么无关 | 摆长 | *摆球质量 | 重力加速度',
  '作用力与反作用力 | 相互抵消 | *作用在不同物体上 | 先后产生',
)

const calculus = questionsOf(
  'sin x 的导数是 | *cos x | −cos x | tan x',
  'x 趋于 0 时 sin x / x 的极限是 | 0 | *1 | 不存在',
  'ln x 的导数是 | x | eˣ | *1 / x',
  '可导是连续的 | *充分条件 | 必要条件 | 充要条件',
  'x² 在 [0, 1] 上的定积分是 | 1 / 2 | *1 / 3 | 1',
  'x³ − 3x 的极小值点是 | −1 | 0 | *1',
  '|x| 在 0 处 | *连续但不可导 | 可导 | 不连续',
  '调和级数 | 收敛 | *发散 | 条件收敛',
)

const statistics = questionsOf(
  'Which is least affected by outliers? | Mean | *Median | Range',
  'The variance is the square of the | Mean | Mode | *Standard deviation',
  'Two fair coins both show heads with probability | *1/4 | 1/3 | 1/2',
  'A correlation can never be | −1 | 0 | *2',
  'A larger sample makes the standard error | *Smaller | Larger | Zero',
  'The median of 1, 3, 8, 9 is | 3 | *5.5 | 8',
)

const feedback = questionsOf('这节课的进度 | 太快 | 正好 | 太慢', '最想多讲的是 | 概念 | 例题 | 应用')

/** Papers as folder (none for the top level), title and questions. A folder alone is empty. */
type Shelf = [folder: string | undefined, title?: string, questions?: Question[]][]

/**
 * The slices share their question objects with the full papers, so changing a question in place
 * would show in both.
 */
const shelves: Record<string, Shelf> = {
  陈志远: [
    [undefined, '力学随堂测验', mechanics],
    [undefined, '课堂反馈问卷', feedback],
    ['单元测验', '牛顿运动定律', mechanics.slice(0, 4)],
    ['单元测验', '动量与能量', mechanics.slice(4)],
    ['期末复习'],
  ],
  林晓燕: [
    [undefined, '微积分随堂测验', calculus],
    [undefined, '课堂反馈问卷', feedback],
    ['单元测验', '极限与导数', calculus.slice(0, 4)],
    ['单元测验', '积分与级数', calculus.slice(4)],
    ['期末复习'],
  ],
  'Emma Clarke': [[undefined, 'Statistics warm-up', statistics]],
}

export function seedPapers(world: World, now: number): void {
  const { folders, papers } = libraryOf(world)
  for (const [teacher, shelf] of Object.entries(shelves)) {
    const ownerId = personNamed(world, teacher).id
    // Kept per teacher, so folders of the same title under two teachers stay separate.
    const folderIds = new Map<string | undefined, number>()
    for (const [n, [folder, title, questions]] of shelf.entries()) {
      // Later rows are older: the first is 1.3 days old, the third 3.9 days. A folder takes the
      // time of the row that first names it.
      const createTime = now - (n + 1) * 1.3 * day
      if (folder && !folderIds.has(folder)) {
        const id = world.newId()
        folderIds.set(folder, id)
        folders.push({ id, ownerId, title: folder, createTime })
      }
      // A row with a folder alone ends here, after its folder has been made.
      if (!title || !questions) continue
      papers.push({
        id: world.newId(),
        ownerId,
        title,
        createTime,
        folderId: folderIds.get(folder),
        questions,
      })
    }
  }
}
