import { watch } from 'vue'

/**
 * Every property at any depth is read-only. Lists stay plain arrays, so that state can be passed to props, functions
 * and `dispatch` without a cast; lint refuses `push`, `sort` and the like on them.
 */
export type ReadOnly<T> = T extends unknown[]
  ? { [Index in keyof T]: ReadOnly<T[Index]> }
  : T extends object
    ? { readonly [Key in keyof T]: ReadOnly<T[Key]> }
    : T

/**
 * For `npm run dev`: logs a write to `state` that is not part of a mutation, such as one through a cast or a
 * `v-model`. Returns the function in which mutations must run.
 */
export function reportDirectWrites(state: object) {
  let isMutating = false
  watch(state, () => {}, {
    onTrigger({ key }) {
      if (!isMutating)
        console.error(new Error(`[store] "${String(key)}" was written directly: use dispatch.`))
    },
  })
  return (mutate: () => void) => {
    isMutating = true
    try {
      mutate()
    } finally {
      isMutating = false
    }
  }
}
