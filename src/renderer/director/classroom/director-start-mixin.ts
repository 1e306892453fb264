import { API } from '@/renderer/common/api'
import { bridge } from '@/renderer/common/bridge'
import { callService, type CallFailure } from '@/renderer/common/call-service'
import { useTimers } from '@/renderer/common/use-timers'
import { useI18n, type PlainKey } from '@/renderer/ui/i18n'
import { useFailureToast } from '@/renderer/ui/use-failure-toast'
import { useOwnConfirm } from '@/renderer/ui/use-lumo-confirm'
import { useToast } from '@/renderer/ui/use-toast'
import { sameId } from '@/shared/records/id'
import { useStore } from '@/store'
import { onScopeDispose, watch } from 'vue'
import { useRouter } from 'vue-router'
import { waitBriefly } from '../common/pending-save'
import { useEditor } from '../editor/session/use-editor'
import { callOffStarts, DirectorStart, type StartSteps } from './director-start'

function refusalText({ code, status }: CallFailure): PlainKey | undefined {
  if (code === 50016) return 'director.noclasserr'
  if (code === 50027) return 'director.notinclasserr'
  return status === 401 ? 'director.notasteacher' : undefined
}

/** Keeps the store's `hasLesson` in step with the linked classroom. The returned function checks again, or fails. */
function useLessonCheck(): () => Promise<CallFailure | undefined> {
  const { state, dispatch } = useStore()
  const linkedId = () => state.director.program?.classroomId

  async function checkLesson(): Promise<CallFailure | undefined> {
    if (!linkedId()) return undefined
    const reply = await callService('GET', API.index.classroom_on_lesson, undefined, { timeout: 10_000 })
    if (!reply.ok) return reply
    const lessons = reply.data?.onLessonClassrooms ?? []
    const running = lessons.find(({ classroomId }) => sameId(classroomId, linkedId()))
    dispatch('director/setHasLesson', Boolean(running?.lessonId))
    return undefined
  }

  dispatch('director/setHasLesson', false)
  useTimers().after(1000, () => void checkLesson())
  watch(linkedId, () => {
    dispatch('director/setHasLesson', false)
    void checkLesson()
  })
  return checkLesson
}

/** Starts a director lesson from the open scheme, and hands over to the station and the lesson window. */
export function directorStartMixin(setLoading: (visible: boolean) => void) {
  const { saveForms, savePending } = useEditor()
  const { state, dispatch } = useStore()
  const { t } = useI18n()
  const router = useRouter()
  const toast = useToast()
  const confirm = useOwnConfirm()
  const showFailure = useFailureToast()
  const showError = (key: PlainKey) => toast({ message: t(key), type: 'error', duration: 3000 })

  const checkLesson = useLessonCheck()

  let isOpen = true
  onScopeDispose(() => {
    isOpen = false
    void callOffStarts()
  })

  /** Covers the editor meanwhile, so that nothing is started twice. */
  async function covered<Result>(step: () => Promise<Result>): Promise<Result> {
    setLoading(true)
    try {
      return await step()
    } finally {
      setLoading(false)
    }
  }

  async function handleStart(): Promise<void> {
    const failure = await covered(async () => {
      // Otherwise the class could still be in the lesson of a start that was cut off.
      await waitBriefly(callOffStarts())
      // A colleague may have started one since the editor was opened.
      return checkLesson()
    })
    if (!isOpen) return
    // The start would end a running lesson that the teacher was not asked about.
    if (failure?.isTemporary) return showFailure(failure)
    const { program, hasLesson } = state.director
    const dialog = { title: t('common.prompt'), confirmText: t('common.confirm') }
    if (!program?.classroomId) return confirm({ data: { ...dialog, message: t('director.unbindstarterr') } })
    if (!hasLesson) return start()
    confirm({
      data: {
        ...dialog,
        message: t('director.lessonstarterr'),
        cancelText: t('common.cancel'),
        showCancel: true,
        showClose: true,
      },
      confirm: () => void start(),
    })
  }

  async function start(): Promise<void> {
    const failure = await covered(() => new DirectorStart().run({ save, goOnAir }))
    if (!failure) return
    const text = refusalText(failure)
    if (text) showError(text)
    else showFailure(failure)
  }

  /** The lesson window reads the scheme from the service, and its copy replaces the editor's. */
  const save: StartSteps['save'] = async () => {
    if (!(await saveForms())) return undefined
    const isSaved = await savePending()
    const { program, setting } = state.director
    if (!program?.classroomId) return undefined
    if (!isSaved) return void showError('index.networkerrtips')
    const { classroomId, liveCasterId, title } = program
    return { classroomId, liveCasterId, title, mode: setting.mode }
  }

  const goOnAir: StartSteps['goOnAir'] = async ({ liveCasterId: programId }, { lessonId }) => {
    // The index is stored, but a lesson window always opens on the first slide.
    dispatch('director/setScreenActiveIndex', 0)
    // The lesson window shows these until the service answers. Typed texts have changed only this window's copy.
    dispatch('director/setSlides', [...state.director.slides])
    if (await router.push({ name: 'station', params: { id: programId }, query: { lessonId } })) return false
    const externalDisplay = state.director.setting.enableExternalDisplay
    bridge.send('open-director-lesson', { programId, lessonId, externalDisplay })
    bridge.send('hide-main-window')
    dispatch('director/setHasLesson', true)
    return true
  }

  return { handleStart }
}
