/** Makes questions from a presentation's text by plain rules. No language model runs here. */
import { ProblemType } from '@/shared/constants'
import type { ServiceQuestion } from '@/shared/records/questions'

/**
 * What is kept of one page. Title and lines are already escaped, so questions can use them as they
 * are.
 */
interface Page {
  number: number
  title: string
  lines: string[]
}

const maxGroups = 6
const alternatives = 3
const forbidden = /赌博|代考/
/**
 * More than a tenth of the characters must be Chinese: 11 of 100 are enough, 10 are not. Latin
 * terms and formulas thus do not turn a Chinese presentation into an English one.
 */
const isChinese = (text: string) => (text.match(/[一-鿿]/g)?.length ?? 0) > text.length / 10

/**
 * The statements on each page of the markdown that the client posts. Questions, and in a Chinese presentation
 * translations, would make poor options.
 */
function readPages(markdown: string): Page[] {
  const needsChinese = isChinese(markdown)
  const pages: Page[] = []
  for (const line of markdown.split('\n')) {
    // A heading such as ' ## P12 Energy' gives '12' and 'Energy'. For other lines the empty list
    // leaves `number` undefined.
    const [, number, title = ''] = /^ ## P(\d+) ?(.*)/.exec(line) ?? []
    if (number) pages.push({ number: Number(number), title: escape(title.trim()), lines: [] })
    const text = (/^\s*- (.*)/.exec(line)?.[1] ?? '').replace(/ ?\*\*(.+?)\*\* ?/g, '$1').trim()
    // Lines that are not list items have become empty and fail the length test. In a Chinese
    // presentation '=' lets formulas such as 'F = ma' through.
    if (text.length < 4 || /[?？]$|\[填空/.test(text) || (needsChinese && !/[一-鿿=]/.test(text))) continue
    // Text before the first page heading has no page to go to and is dropped.
    pages.at(-1)?.lines.push(escape(text.replace(/[,.;，。；]$/, '')))
  }
  return pages
}

/**
 * The ampersand must come first, or those of the new entities would be escaped again. The last
 * step restores plain sub and sup tags, so 'H<sub>2</sub>O' comes out unchanged.
 */
const escape = (text: string) =>
  text
    .replace(/&/g, '&amp;')
    .replace(/</g, '&lt;')
    .replace(/>/g, '&gt;')
    .replace(/&lt;(\/?su[bp])&gt;/g, '<$1>')

/** One group for each part of the presentation. The types take turns, so that every type occurs. */
export function composeQuestions(markdown: string): ServiceQuestion[][] {
  const pages = readPages(markdown).filter(({ lines }) => lines.length > 0)
  // Rounding up keeps the number of groups within `maxGroups`: 14 pages give 3 per group and so 5
  // groups.
  const perGroup = Math.max(1, Math.ceil(pages.length / maxGroups))
  const say = isChinese(markdown) ? chinese : english
  // Shared by all groups, so that two parts with the same topic do not ask the same question.
  const taken = new Set<string>()

  return Array.from({ length: Math.ceil(pages.length / perGroup) }, (_, Group) => {
    const part = pages.slice(Group * perGroup, (Group + 1) * perGroup)
    // The page with the most lines supplies the questions; on a tie the earlier one wins.
    const main = part.reduce((best, page) => (page.lines.length > best.lines.length ? page : best))
    const source: Source = {
      say,
      turn: Group,
      topic: main.title || say.page(main.number),
      lines: [...new Set(main.lines)],
      others: [],
    }
    const others = pages.filter(page => !part.includes(page)).flatMap(({ lines }) => lines)
    // A line that also stands on the main page would be a right option, so it must not be offered
    // as a wrong one.
    source.others = [...new Set(others)].filter(line => !source.lines.includes(line))

    const Page = part.at(-1)!.number
    if (forbidden.test(source.lines.join())) return [{ Group, isReject: true, ...refused }]
    // The second group begins with the second composer. The full list follows the rotated one to
    // cover those skipped; repeats do no harm, because their titles are already taken.
    const inTurn = [...composers.slice(Group % composers.length), ...composers]
    const questions: ServiceQuestion[] = []
    for (const compose of inTurn) {
      const question = compose(source)
      if (!question?.Title || taken.has(question.Title) || questions.length === alternatives) continue
      taken.add(question.Title)
      questions.push({ ...question, Page, Group })
    }
    return questions
  }).filter(questions => questions.length > 0)
}

const refused = {
  msg: '这部分课件含有敏感内容，无法出题。',
  msg_en: 'This part of the presentation contains sensitive content, so no question was made.',
}

interface Source {
  say: typeof chinese
  turn: number
  topic: string
  lines: string[]
  /** Lines of the other parts: the wrong options. */
  others: string[]
}

const chinese = {
  page: (n: number) => `第${n}页`,
  which: (topic: string) => `下列哪一项是“${topic}”的内容？`,
  whichOnes: (topic: string) => `下列哪些是“${topic}”的内容？`,
  more: (topic: string) => `关于“${topic}”，你最想再讨论哪一点？`,
  explain: (line: string) => `请用自己的话解释：${line}`,
}

const english: typeof chinese = {
  page: n => `Page ${n}`,
  which: topic => `Which of these belongs to “${topic}”?`,
  whichOnes: topic => `Which of these belong to “${topic}”?`,
  more: topic => `What about “${topic}” would you like to discuss further?`,
  explain: line => `Explain in your own words: ${line}`,
}

/** The right options among the wrong ones, at places that change from group to group. */
function choice(right: string[], wrong: string[], turn: number): Pick<ServiceQuestion, 'Options' | 'Answer'> {
  const values = [...wrong]
  right.forEach((line, n) => values.splice((turn + 2 * n) % (values.length + 1), 0, line))
  const Options = values.map((value, n) => ({ key: 'ABCD'[n]!, value }))
  return { Options, Answer: Options.filter(({ value }) => right.includes(value)).map(({ key }) => key) }
}

/**
 * Takes the next `count` lines for each turn and wraps around: of 7 lines, 3 at a time, turn 2
 * takes the last and the first two. `Math.max` avoids a remainder by zero for an empty list.
 */
function pick(lines: string[], count: number, turn: number): string[] {
  const start = (turn * count) % Math.max(lines.length, 1)
  return [...lines.slice(start), ...lines.slice(0, start)].slice(0, count)
}

/**
 * Each composer returns undefined if the source has too few lines for its type, and the caller
 * tries the next. All of them rely on `lines` holding at least one entry.
 */
const composers: ((source: Source) => ServiceQuestion | undefined)[] = [
  ({ say, topic, lines, others, turn }) =>
    others.length < 3
      ? undefined
      : {
          Title: say.which(topic),
          ProblemType: ProblemType.MultipleChoice,
          ...choice(lines.slice(0, 1), pick(others, 3, turn), turn),
        },
  ({ say, topic, lines, others, turn }) =>
    others.length < 2 || lines.length < 2
      ? undefined
      : {
          Title: say.whichOnes(topic),
          ProblemType: ProblemType.MultipleChoiceMA,
          ...choice(lines.slice(0, 2), pick(others, 2, turn), turn),
        },
  ({ lines }) => blanksIn(lines),
  ({ say, lines }) => ({ Title: say.explain(lines.at(-1)!), ProblemType: ProblemType.ShortAnswer }),
  ({ say, topic, lines }) =>
    lines.length < 2
      ? undefined
      : {
          Title: say.more(topic),
          ProblemType: ProblemType.Polling,
          Options: lines.slice(0, 4).map((value, n) => ({ key: 'ABCD'[n]!, value })),
        },
]

/** Leaves out the numbers of a line, or else the end of one. */
function blanksIn(lines: string[]): ServiceQuestion | undefined {
  const number = /\d+(\.\d+)?(?![^<]*>)/g
  // `search` ignores the position that a global expression remembers, so each line is examined
  // from its start.
  const withNumbers = lines.find(line => line.search(number) >= 0)
  const line = withNumbers ?? lines[0]!
  // Without numbers, the last Latin word or the last two Chinese characters are hidden: 'Energy is
  // conserved' loses 'conserved'.
  const hidden = withNumbers ? number : /([一-鿿]{2}|[a-z]+)(?=\P{L}*$)/iu
  const Blanks: { Answers: string[] }[] = []
  // The callback collects the answers as it replaces: 'v = 3.5 at 20' becomes 'v = #Blank:1# at
  // #Blank:2#' with the answers '3.5' and '20'. If nothing matched, `Blanks` stays empty and no
  // question is made.
  const Title = line.replace(hidden, found => {
    Blanks.push({ Answers: [found] })
    return `#Blank:${Blanks.length}#`
  })
  return Blanks.length > 0 ? { Title, ProblemType: ProblemType.FillBlank, Blanks } : undefined
}
