import { computed, inject, provide, ref, type InjectionKey, type Ref } from 'vue'
import { CallFailure } from './call-service'

const key: InjectionKey<Readonly<Ref<string | undefined>>> = Symbol('refusal')

/**
 * For a component that shows `<load-failed>` if `hasFailed`. While the result holds the reason of a refusal, that is shown
 * in place of a "retry" which would change nothing. A part inside the component may fail for another reason.
 */
export function provideRefusal(hasFailed: Readonly<Ref<boolean>>): Ref<string | undefined> {
  const reason = ref<string>()
  provide(
    key,
    computed(() => (hasFailed.value ? reason.value : undefined)),
  )
  return reason
}

export const useRefusal = () => inject(key, undefined)

/** The service's own words, if it has refused. */
export const refusalOf = (failure: unknown): string | undefined =>
  failure instanceof CallFailure && failure.reason === 'refused' ? failure.msg || undefined : undefined
