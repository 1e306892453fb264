/*
 * Sends the requests about whole schemes and puts what comes back into the director part of the
 * store. Each request goes through `logged`, so a failure arrives as a reply to be tested, not as
 * an exception. The function that made the request then decides what the user sees: a toast, the
 * `hasFailed` flag, or nothing but an undefined result. Deleting, and renaming with `refresh`, end
 * by reading the list again.
 */
import { API } from '@/renderer/common/api'
import { callService, type CallResult } from '@/renderer/common/call-service'
import { useI18n } from '@/renderer/ui/i18n'
import { useFailureToast } from '@/renderer/ui/use-failure-toast'
import { useToast } from '@/renderer/ui/use-toast'
import type { DirectorProgram } from '@/shared/records/director'
import { useStore } from '@/store'
import { ref } from 'vue'

/** The service's code for a scheme that another teacher created. */
export const notCreator = 50073

/** Logs a failed request under `tag`. A refusal is an answer, and is left to the caller. */
export async function logged<Data>(tag: string, call: Promise<CallResult<Data>>): Promise<CallResult<Data>> {
  const reply = await call
  // The reply is passed on unchanged, so the caller must still test `ok` after this.
  if (!reply.ok && reply.reason !== 'refused') console.error(tag, reply.message)
  return reply
}

/** The calls about whole schemes. None of them rejects. */
export function programsMixin() {
  const { state, dispatch } = useStore()
  const { t } = useI18n()
  const toast = useToast()
  const showFailure = useFailureToast()
  /** The list could not be read the last time. */
  const hasFailed = ref(false)

  // Shared by copying and creating, which both answer with the id of the new scheme. A reply that
  // is ok but has null data gives undefined without a toast.
  function idOf(reply: CallResult<{ liveCasterId: number } | null>): number | undefined {
    if (!reply.ok) showFailure(reply)
    return reply.data?.liveCasterId
  }

  async function fetchPrograms(): Promise<void> {
    const reply = await logged('getPrograms:', callService('GET', API.director.get_program_list))
    // With no list in the store yet, this flag is the only sign of a failure; the toast below
    // appears only when an earlier list is still on show.
    hasFailed.value = !reply.ok
    if (reply.data) dispatch('director/setPrograms', reply.data)
    // The earlier list stays, and may lack the last change.
    else if (!reply.ok && state.director.programs.length > 0) showFailure(reply)
  }

  async function fetchProgram(liveCasterId: number): Promise<DirectorProgram | undefined> {
    const call = callService('GET', API.director.get_program_detail, { liveCasterId })
    const { data } = await logged('getProgram:', call)
    // A failure is logged but not shown here, so the caller has to deal with undefined.
    if (data) dispatch('director/setProgram', data)
    return data ?? undefined
  }

  /** Returns whether the service took the title. */
  async function renameProgram(liveCasterId: number, title: string, refresh = false): Promise<boolean> {
    const call = callService('POST', API.director.rename_program, { liveCasterId, title })
    const reply = await logged('renameProgram:', call)
    if (!reply.ok) showFailure(reply, t('director.SaveFailed'))
    else if (refresh) await fetchPrograms()
    // Tells about the title alone: a list that fails to refresh afterwards does not turn this into
    // false.
    return reply.ok
  }

  async function copyProgram(liveCasterId: number): Promise<number | undefined> {
    const call = callService('POST', API.director.copy_program, { liveCasterId })
    return idOf(await logged('copyProgram:', call))
  }

  async function deleteProgram(liveCasterId: number): Promise<void> {
    const call = callService('POST', API.director.delete_program, { liveCasterId })
    const reply = await logged('deleteProgram:', call)
    if (reply.ok) {
      // The scheme is taken out of the local list before the list is read again. If that reading
      // fails, `fetchPrograms` keeps the list it finds, and the deleted scheme would otherwise
      // still be in it.
      const others = state.director.programs.filter(program => program.liveCasterId !== liveCasterId)
      dispatch('director/setPrograms', others)
      await fetchPrograms()
    } else if (reply.code === notCreator) toast({ message: t('director.cannotdel'), type: 'error' })
    else showFailure(reply)
  }

  async function createProgram(templateId: number): Promise<number | undefined> {
    const call = callService('POST', API.director.create_program, { templateId })
    return idOf(await logged('createProgram:', call))
  }

  /** Shows the editor's save tip for two seconds. */
  function updateSaveTips(autoSave = false): void {
    dispatch('director/setProgramSaveTip', { show: true, autoSave })
    setTimeout(() => dispatch('director/setProgramSaveTip', { show: false, autoSave: false }), 2000)
  }

  return {
    hasFailed,
    fetchPrograms,
    fetchProgram,
    renameProgram,
    copyProgram,
    deleteProgram,
    createProgram,
    updateSaveTips,
  }
}
