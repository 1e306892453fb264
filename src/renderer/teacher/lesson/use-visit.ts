import { onBeforeUnmount } from 'vue'

/** The teacher's stay in the lesson. He can leave it at any moment, also while the page waits for an answer. */
export function useVisit() {
  let over = false
  const end = () => void (over = true)
  onBeforeUnmount(end)

  return {
    end,
    /** Settles as `work` does, but never once the visit is over: the steps behind it are not taken then. */
    during: <T>(work: Promise<T>): Promise<T> =>
      new Promise((resolve, reject) => {
        work.then(
          value => over || resolve(value),
          error => over || reject(error),
        )
      }),
  }
}

export type Visit = ReturnType<typeof useVisit>
