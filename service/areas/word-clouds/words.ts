import type { WordCount } from '@/shared/records/responses'

const segmenter = new Intl.Segmenter('zh', { granularity: 'word' })
const maxWords = 100
const stopWords = new Set(
  (
    '这个 那个 这是 就是 一个 我们 什么 怎么 可以 不是 是不是 有点 一样 之前 ' +
    'the is are of to and in it us we you this that how why does could an on for'
  ).split(' '),
)

const wordsOf = (text: string) =>
  [...segmenter.segment(text)]
    .filter(
      ({ segment, isWordLike }) => isWordLike && segment.length > 1 && !stopWords.has(segment.toLowerCase()),
    )
    .map(({ segment }) => segment)

/** The most used words. A word counts once in each text, so that one student cannot fill the cloud. */
export function countWords(texts: string[]): WordCount[] {
  const counts = new Map<string, number>()
  for (const text of texts) {
    for (const word of new Set(wordsOf(text))) counts.set(word, (counts.get(word) ?? 0) + 1)
  }
  return [...counts]
    .map(([word, num]) => ({ word, num }))
    .sort((one, other) => other.num - one.num)
    .slice(0, maxWords)
}
