import { API } from '@/renderer/common/api'
import { callService } from '@/renderer/common/call-service'
import { useI18n } from '@/renderer/ui/i18n'
import { useFailureToast } from '@/renderer/ui/use-failure-toast'
import { useToast } from '@/renderer/ui/use-toast'
import { sameId, type Id } from '@/shared/records/id'
import { ref } from 'vue'
import type { Library } from './libraries'

export const titleLimit = 64
/** The library itself; also a folder that has not been created yet. */
export const noFolder = -1

export interface FolderRow {
  /** Several new rows have the same `id`. */
  key: number
  id: Id
  title: string
  edit: boolean
  /** The title that is being typed. */
  draft: string
}

/** Latin letters count half, as they take half the room. */
const getLength = (text: string): number =>
  [...text].reduce((length, sign) => length + (sign > '\u00ff' ? 2 : 1), 0)

export function useFolders({ cid, fetchFolders }: Library) {
  const { t } = useI18n()
  const toast = useToast()
  const showFailure = useFailureToast()
  const hasFailed = ref(false)
  const directory = ref<FolderRow[]>([])
  /** Undefined for the library itself. */
  const selected = ref<FolderRow>()
  let lastKey = 0
  /** By key: the rows whose title is being sent. */
  const saving = new Map<number, Promise<boolean>>()

  async function load(): Promise<void> {
    hasFailed.value = false
    const reply = await fetchFolders()
    hasFailed.value = !reply.ok
    // A folder may have been created meanwhile.
    const isNew = ({ id }: { id: Id }) => !directory.value.some(row => sameId(row.id, id))
    const rows = (reply.data?.directory ?? []).filter(isNew)
    directory.value.push(
      ...rows.map(({ id, title }) => ({ key: ++lastKey, id, title, edit: false, draft: '' })),
    )
  }
  void load()

  function isValid(title: string): boolean {
    const isTooLong = title.length > titleLimit && getLength(title) > 2 * titleLimit
    if (title && !isTooLong) return true
    const message = isTooLong ? t('addin.NameTooLong', { limit: titleLimit }) : t('addin.InvalidName')
    toast({ message, type: 'error' })
    return false
  }

  /** Resolves to whether the service has the title. */
  async function sendTitle(row: FolderRow): Promise<boolean> {
    const title = row.draft.trim()
    if (!isValid(title)) return false
    const isNew = row.id === noFolder
    const reply = await callService(
      'POST',
      API.addin.change_directory,
      isNew ? { op: 'create', cid, title } : { op: 'update', cid, title, directory_id: row.id },
    )
    if (!reply.ok) showFailure(reply)
    else {
      if (isNew) row.id = reply.data?.directory_id ?? noFolder
      row.title = (isNew && reply.data?.directory_title) || title
      row.edit = false
    }
    return reply.ok
  }

  /** A second call while the title is on its way waits for the first. */
  function submit(row: FolderRow): Promise<boolean> {
    const running = saving.get(row.key) ?? sendTitle(row).finally(() => saving.delete(row.key))
    saving.set(row.key, running)
    return running
  }

  return {
    directory,
    hasFailed,
    load,
    selected,
    submit,

    create(): void {
      directory.value.unshift({ key: ++lastKey, id: noFolder, title: '', edit: true, draft: '' })
      selected.value = directory.value[0]
    },

    cancel(row: FolderRow): void {
      row.edit = false
      if (row.id !== noFolder) return
      directory.value = directory.value.filter(other => other !== row)
      if (selected.value === row) selected.value = undefined
    },
  }
}
