import type { LessonSummary, MindMapNode } from '@/shared/records/ai'
import { wordsIn } from '../ai-agents/words'

/** A name with what belongs to it. */
type Outline = [name: string, inner: Outline[]]

const maxTopics = 8

function shorten(text: string): string {
  const maxLength = /\p{Script=Han}/u.test(text) ? 28 : 56
  return text.length > maxLength ? `${text.slice(0, maxLength - 1)}…` : text
}

/** A statement's first clause, with the others below it. */
function outlineOf(statement: string): Outline {
  const [first = '', ...others] = statement.split(/[，,：:]\s*/).filter(Boolean)
  return [shorten(first), others.map(clause => [shorten(clause), []])]
}

const fillers = new Set([
  '我们',
  '你们',
  '大家',
  '这个',
  '那个',
  '一个',
  '可以',
  '就是',
  '什么',
  '然后',
  '所以',
])

/** Words that can name a topic. Short English ones can't. */
const termsIn = (text: string): string[] =>
  wordsIn(text).filter(word => !fillers.has(word) && (word.length > 3 || /\p{Script=Han}/u.test(word)))

/** Groups statements by the words that most of them share. What shares none with another is a topic of its own. */
function topicsOf(sentences: string[]): Outline[] {
  let rest = [...new Set(sentences.flatMap(text => text.split(/[。！？；.!?;\n]+\s*/)).filter(Boolean))]
  const topics: Outline[] = []
  while (rest.length > 0 && topics.length < maxTopics) {
    const counts = new Map<string, number>()
    for (const word of rest.flatMap(text => [...new Set(termsIn(text))]))
      counts.set(word, (counts.get(word) ?? 0) + 1)
    const [word, count] = [...counts].reduce((one, other) => (other[1] > one[1] ? other : one), ['', 0])
    if (count < 2) break
    topics.push([word, rest.filter(text => termsIn(text).includes(word)).map(outlineOf)])
    rest = rest.filter(text => !termsIn(text).includes(word))
  }
  return [...topics, ...rest.map(outlineOf)]
}

export function summarise(title: string, parts: string[][]): LessonSummary {
  // Nodes of different maps differ in their ids too, because a folded branch is remembered by its id.
  let lastId = 0
  function grow([name, inner]: Outline, parentIds: number[] = []): MindMapNode {
    const id = ++lastId
    return {
      id,
      name,
      level: parentIds.length + 1,
      parent_ids: parentIds,
      children: inner.map(child => grow(child, [...parentIds, id])),
      children_cnt: inner.length,
    }
  }
  return {
    overallMindMap: grow([title, topicsOf(parts.flat())]),
    mindMapList: parts.map((sentences, index) =>
      grow([parts.length > 1 ? `${title} ${index + 1}` : title, topicsOf(sentences)]),
    ),
  }
}
