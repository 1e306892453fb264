import { bridge } from '@/renderer/common/bridge'
import { changeLesson } from '@/renderer/features/lesson/change-lesson'
import type { LeaveReason, LessonSession } from '@/renderer/features/lesson/lesson-session'
import { useI18n, type PlainKey } from '@/renderer/ui/i18n'
import { useToast } from '@/renderer/ui/use-toast'
import { LessonType } from '@/shared/constants'
import { useStore } from '@/store'
import { injectLocal, provideLocal } from '@vueuse/core'
import { computed, onMounted, onScopeDispose, reactive, ref, watch, type InjectionKey } from 'vue'

type Sent = 'live' | 'meeting'
/** What this computer sends, or the teacher has asked for. */
type Own = Sent | `starting ${Sent}`
/** What other programs send, as the service tells: a live of an outside tool, and Tencent Meeting. */
type Elsewhere = 'outside' | 'tencent'

/**
 * Why nothing may be sent any more: the window has been closed to the background, the computer has slept for long, or the
 * lesson is left.
 */
export type EndReason = 'hidden' | 'slept' | LeaveReason

/** The lesson's type while it runs, and what a teacher hears who wants to start something else. */
const broadcasts: Record<Own | Elsewhere, { type?: LessonType; refusal?: PlainKey }> = {
  'starting live': {},
  'starting meeting': {},
  live: { type: LessonType.LIVE, refusal: 'teacher.endlivetips' },
  meeting: { type: LessonType.INTERACTIVE, refusal: 'teacher.endlivetips' },
  outside: { type: LessonType.PUSH_URL_LIVE, refusal: 'teacher.endpushurltip' },
  tencent: { refusal: 'teacher.endtxmeettips' },
}

/**
 * What is on air in the lesson. There is one place: nothing → starting → live or meeting → nothing. What is sent from
 * elsewhere has the place whenever this computer leaves it free. Beside it the screen may be recorded.
 */
function createOnAir({ onLeave }: Pick<LessonSession, 'onLeave'>) {
  const { state, dispatch } = useStore()
  const { t } = useI18n()
  const toast = useToast()
  const own = ref<Own>()
  const isRecording = ref(false)
  const isHidden = ref(false)
  const enders = new Set<(reason: EndReason) => unknown>()

  const current = computed<Own | Elsewhere | undefined>(
    () => own.value ?? (state.enablePushUrlLive ? 'outside' : state.enableTXMeet ? 'tencent' : undefined),
  )
  const broadcast = computed(() => current.value && broadcasts[current.value])
  /** The lesson's buttons and all windows read it from the store. */
  const type = computed(
    () => broadcast.value?.type ?? (isRecording.value ? LessonType.RECORDING : LessonType['ON-CAMPUS']),
  )
  watch(type, () => void changeLesson({ type: type.value }))

  /** If not, tells the teacher what has to end first. */
  function mayStart(): boolean {
    const refusal = broadcast.value?.refusal
    if (refusal) toast({ message: t(refusal), type: 'warning' })
    return !broadcast.value
  }

  /** Takes the place, if it is free. */
  function start(kind: Sent): boolean {
    const isFree = mayStart()
    if (isFree) own.value = `starting ${kind}`
    return isFree
  }

  /** False if it has been ended while the service was still to answer. Something else may have started since. */
  function begin(kind: Sent): boolean {
    if (own.value === `starting ${kind}`) own.value = kind
    return own.value === kind
  }

  function end(kind: Own): void {
    if (own.value === kind) own.value = undefined
  }

  async function endAll(reason: EndReason): Promise<void> {
    end('starting live')
    end('starting meeting')
    await Promise.all([...enders].map(async end => end(reason)))
  }
  // After the layers' own steps, above all the end of a slide show.
  onMounted(() => onLeave(endAll))
  onScopeDispose(bridge.on('system-resumed', ({ sleptLong }) => void (sleptLong && endAll('slept'))))
  onScopeDispose(
    bridge.on('in-background', async hidden => {
      isHidden.value = hidden
      if (!hidden) return
      await endAll('hidden')
      bridge.send('on-air-ended')
    }),
  )
  // It may have been closed while the service was still to open the lesson.
  bridge.send('lesson-page-opened')

  return reactive({
    current,
    /** This computer sends microphone, camera or screen. */
    isSending: computed(() => own.value !== undefined),
    /** The window looks closed. What belongs to the lesson, such as its meeting, comes back with it. */
    isHidden,
    isRecording,
    mayStart,
    start,
    begin,
    end,
    setElsewhere: (kind: Elsewhere, runs: boolean) =>
      dispatch(kind === 'outside' ? 'setEnablePushUrlLive' : 'setEnableTXMeet', runs),
    /** `ender` ends what the calling component sends, and resolves once the service knows. */
    onEnd(ender: (reason: EndReason) => unknown): void {
      enders.add(ender)
      onScopeDispose(() => enders.delete(ender))
    },
  })
}

type OnAir = ReturnType<typeof createOnAir>
const key: InjectionKey<OnAir> = Symbol('on air')

export function provideOnAir(session: Pick<LessonSession, 'onLeave'>): OnAir {
  const onAir = createOnAir(session)
  provideLocal(key, onAir)
  return onAir
}

export const useOnAir = (): OnAir => injectLocal(key)!
