/** Replies by plain rules: everything in them is counted or cut from the prompt. */
import { wordsIn } from './words'

/**
 * Width and height stay strings of digits, since they are only printed.
 */
interface Prompt {
  picture?: { address: string; width: string; height: string }
  quote?: string
  request: string
}

/**
 * Peels the prompt from the front, picture first and then quote; what is left is the request. For
 * example, '![用户上传图片](u "|40x30|") 基于“力”内容，举例' gives a picture of 40 by 30, the quote 力 and the
 * request 举例.
 */
function readPrompt(text: string): Prompt {
  // Without a match the marker defaults to an empty string, so the slice below keeps the whole
  // text.
  const [marker = '', address, width = '', height = ''] =
    /^!\[用户上传图片\]\((\S+) "\|(\d+)x(\d+)\|"\)\s*/.exec(text) ?? []
  const rest = text.slice(marker.length)
  const [quoted = '', quote] = /^基于“([\s\S]*?)”内容，/.exec(rest) ?? []
  const request = rest.slice(quoted.length)
  // A missing part spreads to nothing, so its key is absent and callers can test for it.
  return { request, ...(address && { picture: { address, width, height } }), ...(quote && { quote }) }
}

/** The words that the text uses most, with how often. */
function termsOf(text: string): [term: string, count: number][] {
  const counts = new Map<string, number>()
  for (const word of wordsIn(text)) counts.set(word, (counts.get(word) ?? 0) + 1)
  // The sort is stable: words with equal counts stay in the order in which they first occur.
  return [...counts].sort(([, one], [, other]) => other - one).slice(0, 4)
}

type Write = (zh: string, en: string) => string

interface Facts {
  write: Write
  terms: [term: string, count: number][]
  chartAddress: string
}

/** Each kind of content, with the words in a request that ask for it. */
const sections: Record<string, { asked: RegExp; compose: (facts: Facts) => string }> = {
  formula: {
    asked: /公式|方程|计算|推导|formula|equation/i,
    compose({ write, terms }) {
      // Counts of 3, 2 and 1 give the fraction 3+2+1 over 3 and the mean 2.00. The list must not
      // be empty, which composeReply ensures.
      const counts = terms.map(([, count]) => count)
      const total = counts.reduce((sum, count) => sum + count, 0)
      const mean = `\\frac{${counts.join('+')}}{${counts.length}}=${(total / counts.length).toFixed(2)}`
      return `${write('平均每个词出现', 'On average a word occurs')} $\\bar{n}$ ${write('次：', 'times:')}\n\n$$\\bar{n}=${mean}$$`
    },
  },
  table: {
    asked: /表格|列表|table/i,
    compose({ write, terms }) {
      const head = write('| 关键词 | 次数 |', '| Term | Count |')
      return [head, '| --- | --- |', ...terms.map(([term, count]) => `| ${term} | ${count} |`)].join('\n')
    },
  },
  code: {
    asked: /代码|程序|编程|code|program/i,
    compose({ write, terms }) {
      // JSON quoting makes each word a valid string literal in the code shown.
      const words = terms.map(([term]) => JSON.stringify(term)).join(', ')
      return `${write('用代码统计：', 'Counted in code:')}\n\n\`\`\`js\nconst terms = [${words}]\nconst count = text => terms.filter(term => text.includes(term)).length\n\`\`\``
    },
  },
  picture: {
    asked: /图表|配图|画|picture|chart/i,
    compose: ({ write, chartAddress }) => `![${write('词频图', 'Word counts')}](${chartAddress})`,
  },
}

/** A reply in the prompt's language. Without a wish for one kind of content it has them all. */
export function composeReply(prompt: string, host: string): string {
  const { picture, quote, request } = readPrompt(prompt)
  // A quote is what the reply is about; the request beside it then only selects the kinds of
  // content.
  const subject = (quote ?? request).trim()
  const write: Write = (zh, en) => (/\p{Script=Han}/u.test(prompt) ? zh : en)
  const terms = termsOf(subject)
  // Text without any countable word still yields one term, so the mean never divides by zero and
  // the chart has a bar.
  if (terms.length === 0) terms.push([subject.slice(0, 20) || write('图片', 'picture'), 1])
  // Counts 3, 2 and 1 become 3-2-1.png, the form that the chart route splits again.
  const chartAddress = `https://${host}/word-chart/${terms.map(([, count]) => count).join('-')}.png`

  // Only the request is tested, so a quoted passage that mentions a table doesn't ask for one. The
  // sections keep their own order, whatever the order of the wishes.
  const asked = Object.values(sections).filter(({ asked }) => asked.test(request))
  const points = subject.split(/[\n。！？；.!?;]+/).filter(point => point.trim())
  return [
    picture &&
      `${write('你上传的图片', 'Your picture')} (${picture.width} × ${picture.height})：\n\n![${write('图片', 'picture')}](${picture.address})`,
    quote && `${write('引用的文字', 'The quoted text')}：\n\n> ${quote.replaceAll('\n', '\n> ')}`,
    `**${write('要点', 'Key points')}**${write('：', ': ')}${terms.map(([term]) => term).join(write('、', ', '))}`,
    points.map((point, index) => `${index + 1}. ${point.trim()}`).join('\n'),
    ...(asked.length > 0 ? asked : Object.values(sections)).map(({ compose }) =>
      compose({ write, terms, chartAddress }),
    ),
  ]
    .filter(Boolean)
    .join('\n\n')
}
