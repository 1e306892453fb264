import { useEventListener, useThrottleFn } from '@vueuse/core'
import { deployment } from '@/shared/deployment'
import { TTSPlayState, TTSState as State } from '@/shared/ai-constants'
import type { SpeechSubtitle, TTSAudioPlayConfig as PlayConfig } from '@/shared/records/ai'
import type { Id } from '@/shared/records/id'
import { onScopeDispose, reactive, ref, shallowRef } from 'vue'
import { API } from '@/renderer/common/api'
import { callService } from '@/renderer/common/call-service'
import { eventBus } from '@/renderer/common/event-bus'
import { useTimers } from '@/renderer/common/use-timers'
import { removeZeroWidth } from '@/renderer/features/companion/highlight-spoken'
import { FlowingSpeechSynthesizerClient } from './flowing-speech-synthesizer-client'
import { SpeechTextChunker } from './speech-text-chunker'
import { StreamedAudio } from './streamed-audio'

const startTimeout = 2000
/** A synthesis ends when no text has followed for so long. */
const idleTimeout = 1000
/** A longer piece is sent line by line. */
const maxPieceLength = 300

/** Pieces of a text are trimmed one by one, which must not join two words of a Latin script. */
const trimmed = (piece: string): string =>
  (/^ +\w/.test(piece) ? ' ' : '') + piece.trim() + (/\w +$/.test(piece) ? ' ' : '')

/** Reads replies aloud while they are still streaming in. */
export function useTTSPlayer() {
  const TTSState = ref<State>(State.UNINITIALIZED)
  const TTSConfig = shallowRef<{ APPKey: string; taskId: string; token: string } | null>(null)
  const isSynthesisStarted = ref(false)
  /** The text is still growing. */
  const isStream = ref(false)
  const playerRef = shallowRef<HTMLAudioElement | null>(null)
  /** Provide it as it is: all parts of the page share this object. */
  const TTSAudioPlayConfig = reactive<PlayConfig>({
    playPerm: true,
    playToggle: true,
    playState: TTSPlayState.UNPLAYED,
    playRecord: null,
  })

  const timers = useTimers()
  let cancelIdleTimer = () => {}
  let synthesizer: FlowingSpeechSynthesizerClient | undefined
  let audio: StreamedAudio | undefined

  // ── The text ──────────────────────────────────────────────────────────────────────────────────────────

  let texts: string[] = []
  const chunker = new SpeechTextChunker()

  function forgetText(): void {
    texts = []
    chunker.reset()
  }

  /** Speaks a piece of a text. The text ends when `streaming` is false; then the piece may be empty. */
  function execTTSTask(text: string, streaming = false): void {
    isStream.value = streaming
    if (typeof text !== 'string') return
    cancelIdleTimer()
    // The teacher has paused another text, which this one replaces.
    if (text && !streaming && isSynthesisStarted.value && playerRef.value?.paused) {
      dropSynthesis()
      void initTTS()
    }
    const spoken = chunker.run(removeZeroWidth(text), !streaming)
    if (spoken) {
      const pieces = spoken.length < maxPieceLength ? [spoken] : spoken.split(/\r?\n/)
      texts.push(...pieces.filter(piece => piece.trim()).map(trimmed))
    }
    sendTexts()
  }

  function sendTexts(): void {
    if (!isSynthesisStarted.value) return
    for (const text of texts.splice(0)) synthesizer?.sendText(text)
    if (!isStream.value) cancelIdleTimer = timers.after(idleTimeout, stopSynthesis)
  }

  // ── The synthesis ─────────────────────────────────────────────────────────────────────────────────────

  /**
   * Starts a synthesis for the audio element. Call `execTTSTask` right after it, without awaiting: the text waits by
   * itself. Resolves with false if it cannot start, or while another one is starting.
   */
  async function initTTS({ container }: { container?: HTMLAudioElement | null } = {}): Promise<boolean> {
    if (TTSState.value === State.INITIALIZING) return false
    playerRef.value = container ?? playerRef.value
    if (!playerRef.value) return false
    synthesizer?.destroy()
    TTSState.value = State.INITIALIZING
    texts = []
    const opened = openAudio(playerRef.value)
    const access = (TTSConfig.value ??= await fetchToken())
    if (audio !== opened) return false // stopped meanwhile
    if (access) return startSynthesis(access)
    endSynthesis()
    return false
  }

  function openAudio(player: HTMLAudioElement): StreamedAudio {
    audio = new StreamedAudio(player, () => toggleAudioPlay(TTSPlayState.PLAYING))
    return audio
  }

  async function fetchToken(): Promise<typeof TTSConfig.value> {
    const reply = await callService('POST', API.get_tts_token, {})
    if (reply.ok) return { APPKey: reply.data.appkey, taskId: reply.data.taskId, token: reply.data.token }
    console.error('fetchToken:', reply)
    return null
  }

  function startSynthesis({ APPKey, token }: NonNullable<typeof TTSConfig.value>): Promise<boolean> {
    return new Promise(resolve => {
      timers.after(startTimeout, () => resolve(true))
      synthesizer = new FlowingSpeechSynthesizerClient({
        url: `wss://${deployment.speechSynthesisHost}/ws/v1?token=${token}`,
        APPKey,
        onmessage: frame => audio?.append(frame),
        hooks: {
          onTTSStart() {
            isSynthesisStarted.value = true
            TTSState.value = State.STARTED
            resolve(true)
            sendTexts()
          },
          onTTSResultChanged: announceSubtitles,
          onClose() {
            // The token may have expired.
            if (TTSState.value === State.INITIALIZING) TTSConfig.value = null
            endSynthesis()
            resolve(false)
          },
        },
      })
    })
  }

  function endSynthesis(): void {
    cancelIdleTimer()
    texts = []
    isSynthesisStarted.value = false
    TTSState.value = State.CLOSED
    audio?.complete()
  }

  /** Lets the service finish the text that it has. What is said from now on needs another synthesis. */
  function stopSynthesis(): void {
    if (!isSynthesisStarted.value) return
    isSynthesisStarted.value = false
    synthesizer?.stop()
  }

  let subtitles: SpeechSubtitle[] = []
  const emitSubtitles = useThrottleFn(
    () => {
      const val = { subtitles }
      subtitles = []
      eventBus.emit('AI_ASSISTANT', { command: 'TTSPlaySubtitles', val })
    },
    100,
    true,
  )

  function announceSubtitles(pieces: SpeechSubtitle[]): void {
    subtitles.push(...pieces)
    void emitSubtitles()
  }

  // ── Playback ──────────────────────────────────────────────────────────────────────────────────────────

  useEventListener(playerRef, 'play', () => {
    eventBus.emit('AI_ASSISTANT', { command: 'ReportTTSAudioStartPlay', val: TTSAudioPlayConfig.playRecord })
  })
  // The end of the sound pauses the element too.
  useEventListener(playerRef, 'pause', () => {
    TTSAudioPlayConfig.playState = TTSPlayState.UNPLAYED
    const { playRecord } = TTSAudioPlayConfig
    if (!playRecord) return
    eventBus.emit('AI_ASSISTANT', { command: 'ReportTTSAudioEndPlay', val: { ...playRecord } })
  })
  useEventListener(playerRef, 'timeupdate', () => {
    const { currentTime = 0 } = playerRef.value ?? {}
    eventBus.emit('AI_ASSISTANT', { command: 'TTSPlayTimeupdate', val: { currentTime } })
  })

  /** Pauses and resumes. */
  function toggleAudioPlay(state: TTSPlayState): void {
    const player = playerRef.value
    if (!player) return // nothing was read yet
    TTSAudioPlayConfig.playState = state
    if (state === TTSPlayState.PAUSE) player.pause()
    if (state !== TTSPlayState.PLAYING) return
    player.play().catch(() => {
      // Another text took the element, or it has nothing to play.
      if (player.paused) TTSAudioPlayConfig.playState = TTSPlayState.UNPLAYED
    })
  }

  /** Ends the reading of a text, by default of the current one. */
  function stopAudioPlay(record: { id: Id } | null = TTSAudioPlayConfig.playRecord): void {
    if (TTSAudioPlayConfig.playState !== TTSPlayState.PLAYING) return
    dropSynthesis()
    toggleAudioPlay(TTSPlayState.PAUSE)
    if (!record) return
    const val = { ...record, playState: TTSPlayState.PAUSE }
    eventBus.emit('AI_ASSISTANT', { command: 'TTSAudioPlayStop', val })
  }

  function dropSynthesis(): void {
    stopSynthesis()
    synthesizer?.destroy()
    endSynthesis()
    audio = undefined
    forgetText()
  }

  /** The teacher's switch for reading replies aloud. */
  function toggleTTSAudioPlay({ enable, playState }: { enable: boolean; playState?: TTSPlayState }): void {
    TTSAudioPlayConfig.playToggle = enable
    if (!enable && playState === TTSPlayState.PLAYING) stopAudioPlay()
  }

  function destroyTTS(): void {
    dropSynthesis()
    playerRef.value = null
  }
  onScopeDispose(dropSynthesis)

  return {
    TTSState,
    TTSConfig,
    TTSAudioPlayConfig,
    playerRef,
    isStream,
    isSynthesisStarted,
    initTTS,
    execTTSTask,
    stopSynthesis,
    stopAudioPlay,
    toggleAudioPlay,
    toggleTTSAudioPlay,
    destroyTTS,
  }
}
