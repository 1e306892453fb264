const segmenter = new Intl.Segmenter('zh', { granularity: 'word' })

/** The words of a Chinese or English text, without single letters. */
export const wordsIn = (text: string): string[] =>
  [...segmenter.segment(text)].flatMap(({ segment, isWordLike }) =>
    isWordLike && segment.length > 1 ? segment : [],
  )
