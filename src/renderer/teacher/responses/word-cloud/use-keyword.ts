import { useI18n } from '@/renderer/ui/i18n'
import { computed } from 'vue'
import { useRoute } from 'vue-router'

/** The word of a keyword page. The title shows the cloud's count until the page has its own. */
export function useKeyword(count: () => number | undefined) {
  const { t } = useI18n()
  const { query } = useRoute()
  const keyword = String(query['keyword'] ?? '')
  const title = computed(() =>
    t('teacher.mention', { word: keyword, count: count() ?? (Number(query['num']) || 0) }),
  )
  return { query, keyword, title }
}
