/** In a nested block, `:deep(x)` alone compiles to `[data-v-…] x`, which misses what the block's element itself holds. */
export const nestedDeepRule = {
  meta: {
    type: 'problem',
    schema: [],
    messages: { missing: "Write '& :deep(…)': otherwise the element's own content is not matched." },
  },
  create: context => ({
    Program() {
      for (const { index } of context.sourceCode.text.matchAll(/^ +(?:> ?)?:deep\(/gm)) {
        context.report({ loc: context.sourceCode.getLocFromIndex(index), messageId: 'missing' })
      }
    },
  }),
}
