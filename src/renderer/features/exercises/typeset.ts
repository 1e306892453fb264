/*
 * Typesets elements one after another through a shared promise chain, loading the typesetter when
 * the first element with a delimiter has its turn.
 */
import { loadTypesetter } from './typesetter'

const delimiters = /\$|\\\(|\\\[|\[mathjax/

let queue = Promise.resolve()

/** Typesets the formulas of an element. Elements take turns, because the typesetter keeps one state. */
export function typeset(element: HTMLElement): Promise<void> {
  if (!delimiters.test(element.textContent)) return Promise.resolve()
  const typeset = queue.then(async () => {
    const typesetter = await loadTypesetter({
      tex: {
        inlineMath: [
          ['$', '$'],
          ['\\(', '\\)'],
          ['[mathjaxinline]', '[/mathjaxinline]'],
        ],
        displayMath: [
          ['$$', '$$'],
          ['\\[', '\\]'],
          ['[mathjax]', '[/mathjax]'],
        ],
        processEscapes: true,
      },
      output: { displayOverflow: 'linebreak' },
    })
    // The element may have left the page while it waited.
    if (element.isConnected) await typesetter.typesetPromise([element])
  })
  // Catching here keeps the chain going after a failure, and callers get a promise that resolves
  // even then.
  queue = typeset.catch(error => console.error('Typesetting failed:', error))
  return queue
}
