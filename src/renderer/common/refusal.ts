import { inject, provide, ref, type InjectionKey, type Ref } from 'vue'
import { CallFailure } from './call-service'

const key: InjectionKey<Readonly<Ref<string | undefined>>> = Symbol('refusal')

/**
 * For a component that shows `<load-failed>`. While the result holds the reason of a refusal, that is shown in place of a
 * "retry" which would change nothing.
 */
export function provideRefusal(): Ref<string | undefined> {
  const reason = ref<string>()
  provide(key, reason)
  return reason
}

export const useRefusal = () => inject(key, undefined)

/** The service's own words, if it has refused. */
export const refusalOf = (failure: unknown): string | undefined =>
  failure instanceof CallFailure && failure.reason === 'refused' ? failure.msg || undefined : undefined
