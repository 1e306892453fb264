import { serviceNow } from './service-time'

/** Answers that wait in local storage until the service has taken them. Those older than `maxAge` are dropped. */
export function storedAnswers<Answer extends { dt: number }>(key: string, maxAge: number) {
  return {
    read(): Answer[] {
      try {
        const answers = JSON.parse(localStorage.getItem(key) ?? '[]') as Answer[]
        return answers.filter(({ dt }) => serviceNow() - dt < maxAge)
      } catch {
        return []
      }
    },
    write(answers: Answer[]): void {
      try {
        localStorage.setItem(key, JSON.stringify(answers))
      } catch (error) {
        console.error('[%s] exception:%s', key, error)
      }
    },
  }
}
