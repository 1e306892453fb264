import { useI18n } from '@/renderer/ui/i18n'
import { computed, ref } from 'vue'
import { useRoute } from 'vue-router'

/** The word of a keyword page. The title shows the cloud's count until the page sets `totalCount`. */
export function useKeyword() {
  const { t } = useI18n()
  const { query } = useRoute()
  const keyword = String(query['keyword'] ?? '')
  const totalCount = ref(Number(query['num']) || 0)
  const title = computed(() => t('teacher.mention', { word: keyword, count: totalCount.value }))
  return { query, keyword, totalCount, title }
}
