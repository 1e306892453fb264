/** The messages of each event bus topic: every command with its arguments, `void` for none. */

import type { FromAddin } from '@/shared/addin-messages'
import type { FaceBox, FaceRequest } from '@/shared/records/face'
import type { IncomingMessage } from '@/shared/lesson-messages'
import type { MediaDeviceState, MediaDeviceType, PushState, PushStats } from '@/shared/live-engine'
import type { OriginFile, UploadedOriginFile } from '@/shared/records/addin'
import type {
  AgentConfig,
  AIAgent,
  CommandPrompt,
  Conversation,
  SpeechSubtitle,
  SpokenSentence,
  TTSAudioPlayConfig,
} from '@/shared/records/ai'
import type { FeedbackValue, ShareState, TTSPlayState } from '@/shared/ai-constants'
import type { HeardCommand, MicrophoneLevel } from '@/shared/process-messages'
import type { Id } from '@/shared/records/id'
import type { LiveDevice, LiveShape, VideoPreset } from '@/shared/records/live'
import type { LiveParams } from '@/store/modules/live'
import type { RollcallPick, RollcallStudent } from '@/shared/records/member'
import type { SlideProblem } from '@/shared/records/problem'
import type { RouteLocationRaw } from 'vue-router'

/** Turns `{ start: void; end: { uid: Id } }` into the messages `{ command: 'start' } | { command: 'end', val }`. */
type Commands<Table> = {
  [Command in keyof Table]: [Table[Command]] extends [void]
    ? { command: Command; val?: undefined }
    : undefined extends Table[Command]
      ? { command: Command; val?: Table[Command] }
      : { command: Command; val: Table[Command] }
}[keyof Table]

type Extension = IncomingMessage<'extendtime'>['problem']
type Enabled = { enable: boolean }
/** `living` is sent along from the lesson page. */
type SourceEnabled = Enabled & { living?: boolean }
type ChosenDevice = { deviceId: string }
type DeviceChange = LiveDevice & { deviceType: MediaDeviceType; deviceState: MediaDeviceState }
type Microphone = { deviceId: string; deviceName: string }
type SharedMemory = { shmId: string }
type Volume = { volume: number; energy: number }
type ReplacedPicture = { oUrl: string; newUrl: string }
export type RichTextCommand = { command: string; value?: string }

export interface BusMessages {
  LOGIN: Commands<{
    FetchQRCodeError: { code?: number; msg?: string; message?: string }
    ResetQRCodeError: void
    NetworkError: void
    NetworkRestoration: void
    CloseNetworkTip: void
  }>

  DIGITAL_PEN: Commands<{
    /** A stroke that is in the pen's log already. `coordinates` is the JSON of its points. */
    draw: { penSerial: string; pageSerial: string; coordinates: string; problemId: string }
  }>

  DIGITAL_PEN_TOOL: Commands<{
    write: Enabled
    style: { color: string }
    scale: { scale: 'zoomIn' | 'zoomOut' }
    rotate: { rotate: 90 }
    drag: void
    stepback: void
    screenshot: void
  }>

  DIGITAL_PEN_PROBLEM: Commands<{
    /** The timer of a sent problem: its limit and the time left in seconds, and when the limit began to run. */
    probleminfo: { problemId: Id; limit: number; leaveTime: number; dt: number }
    unlockproblem: { problem: { prob: Id; limit: number; dt: number } }
    extendtime: Extension
    problemfinished: { problemId: Id }
    prev: void
    next: void
    cancel: { uid: Id }
    /** Every open problem was collected, because the presentation is replaced. */
    shouti: { auto: boolean }
    'subject-problem-visible-change': { visible: boolean; problemId?: Id }
    /** However the page of answers on paper was left. */
    'papers-closed': void
  }>

  /** A pen page has collected a problem. */
  SHOUTI: { val: { problem: SlideProblem; auto: boolean; subjectDigitalPenAfter: boolean } }

  // For the answer clocks: a problem's time was extended, or its answers were collected.
  'pro-msg.yanshilecturer': Extension
  'pro-msg.shoutilecturer': { problemid: Id }

  TXMEET_RECORDER: Commands<{
    RequestStart: { meetingId: string; sourceId: string }
    ReservationStart: { sourceId: string }
    Start: void
    RequestEnd: void
    End: void
    Recovery: { sourceId: string; recordedAt: number }
    ERROR: { sourceId: string }
    /** The teacher wants to go on with a recording that has given up. */
    Resume: void
  }>

  UPLOAD: Commands<{
    TryUploadOriginFile: OriginFile
    CompleteUpload: UploadedOriginFile
    AbortUpload: void
    ClearTempFiles: void
  }>

  SCREENSHOT: Commands<{
    StartShot: void
    NewBackground: { url: string; image: HTMLImageElement }
    Reset: void
  }>

  ROLLCALL: Commands<{
    start: void
    end: RollcallPick
    close: void
    change: void
    signin: { user: RollcallStudent }
  }>

  LESSON: Commands<{
    UPDATE_TOUCHS_RECT: void
    SHOW_MAIN_WIN: void
    ROUTER_CHANGE: RouteLocationRaw
    LECTURE_ASSISTANT_AGENT_CONFIG: AgentConfig | undefined
    SWITCH_MICROPHONE: Microphone
    ASSISTANT_SPEECH_CTRL_COMMAND: HeardCommand
    ROLL_CALL_READY: { canRolling: boolean }
    SET_MY_AGENTS: AIAgent[]
    STOP_SPEECH_TASK: void
    ASSISTANT_UPDATE_LESSON_SUMMARY: void
    OPEN_LECTURE_ASSISTANT_BY_TOOLBAR: void
    PUBLISH_INSTRUCTION_TASK: { task: { taskId: Id } }
    END_INSTRUCTION_TASK: { task: { taskId: Id; endTime: number } }
    UPDATE_STUDENT_RECORD: Pick<IncomingMessage<'instrmsg'>, 'user' | 'content'>
  }>

  LECTURE_ASSISTANT: Commands<{
    ASSISTANT_UPDATE_LESSON_SUMMARY: { taskId: Id }
    WAKE_UP_LECTURE_ASSISTANT_AGAIN: void
    ACTIVATE_LECTURE_ASSISTANT_LOGO: { direction: string }
  }>

  AI_ASSISTANT: Commands<{
    // From the message view
    Regenerate: { id: Id }
    Feedback: { id: Id; feedback: FeedbackValue }
    MsgShare: { state: ShareState; text: string }
    Insert: { id: Id; content: string }
    MsgPlay: { id: Id; text: string }
    MsgAudioPlayStop: { id: Id }
    // From the history and the command centre
    UseCommand: { command: CommandPrompt }
    ChangeConversation: Conversation
    DeleteConversation: Conversation
    LoadPrevPage: { top: number }
    // From the speech recognition
    SpeechVolume: MicrophoneLevel
    /** `isLate` after an outage, for what was said during it. */
    SpeechResultChanged: SpokenSentence & { sentence: string; isLate?: boolean }
    SentenceEnded: { id: number; sentence: string; isLate?: boolean }
    ExecSpeechCommand: HeardCommand
    SubmitPrompt: { prompt: string; from: 'IntentRecognition' }
    // From the speech synthesis
    TTSAudioPlayToggle: Enabled & { playState: TTSPlayState }
    TTSAudioPlayStop: { id: Id; playState: TTSPlayState }
    ReportTTSAudioStartPlay: TTSAudioPlayConfig['playRecord']
    ReportTTSAudioEndPlay: TTSAudioPlayConfig['playRecord']
    TTSPlayTimeupdate: { currentTime: number }
    TTSPlaySubtitles: { subtitles: SpeechSubtitle[] }
  }>

  LIVE_SETTING: Commands<{
    // From the live engine
    AudioDeviceStateChanged: DeviceChange
    VideoDeviceStateChanged: DeviceChange
    LiveError: { errCode: number; errMsg: string }
    NetworkQuality: { quality: number }
    PushStats: { stats: PushStats }
    PushStreamSuccess: PushState
    PushStreamError: PushState
    PullVirtualSoundCardInfo: { exist: boolean }
    ReportMicVolume: Volume
    ReportSpeakerVolume: Volume
    StartCameraShm: SharedMemory
    StopCameraShm: SharedMemory
    StartMixShm: SharedMemory
    StopMixShm: SharedMemory
    OnFirstFrame: void
    // From the controls to the live page. Paths of local files begin with file://
    AddImage: { filePath: string }
    UpdateImage: ReplacedPicture
    UpdateImageUrl: ReplacedPicture
    DeleteImage: LiveShape
    SelectedBackground: { type: string; color?: string; image?: string }
    CloseBackground: void
    ShapeMove: { shapeId: Id; props: { top: number; left: number } }
    UpdateImageShape: { shapeId: Id; isResize: boolean }
    AdjustShapes: { shapeId: Id; use: LiveShape['use'] }
    VideoEncoder: VideoPreset
    ChangeCamera: ChosenDevice
    ChangeMicrophone: ChosenDevice
    ChangeSpeaker: ChosenDevice
    ChangeScreen: { captureId: Id; name?: string; type?: 'screen' | 'windows'; isLumora?: boolean }
    CloseScreenOptions: void
    EnableCamera: SourceEnabled
    EnableMicrophone: SourceEnabled
    EnableScreen: SourceEnabled
    EnableSystemAudio: Enabled
    ASSISTANT_SWITCH_MICROPHONE: { label: string }
    // From the lesson page to the live page
    OpenLiveSetting: void
    CloseLiveSetting: void
    OpenLivePreview: void
    CloseLivePreview: void
    CloseLive: void
    // To the lesson page
    EndLive: { from: 'quit' | 'end' } | undefined
    /** The same as `EndLive`. */
    QuitLive: void
    ShowLoading: { msg: string }
    ChangeLoadingMsg: { msg: string }
    CloseLoading: void
    /** The live broke off, because of the network or of publishing. `liveParams` is as it was then. */
    NetErrorConfirm: { liveParams: Partial<LiveParams> }
    PUBLICATIONErrorConfirm: { liveParams: Partial<LiveParams> }
  }>

  // The answer clock, from the student's lesson page to its answering pages
  'exercise.setTiming': { problemid: Id; leaveTime: number; limit: number; dt: number }
  'exercise.extendTime': { problem: Extension }
  'exercise.closed': { problemid: Id }

  /** The meeting's camera was changed outside the actions bar. */
  'update-current-device': void

  /** From the lesson to the base station of the answer devices. */
  VOTE_PRESENTATION: Commands<{
    rollcallstart: void
    rollcallstop: { uid: Id }
    rollcallend: void
    /** The add-in's own messages on the start and the end of its slide show. */
    showpresentation: FromAddin<'showpresentation'>
    showfinished: FromAddin<'showfinished'>
  }>

  VOTE_RUSH: Commands<{
    rushstart: void
    rushsuc: { name: string; avatar: string; schoolNumber: string }
    rushend: { isFinish?: true }
  }>

  // The director's own topics
  RICH_TEXT_COMMAND: RichTextCommand | RichTextCommand[]
  RECORD_TRANSCODING: { status: unknown; path: string; originFilePath?: string }
  FACE_DETECTION: Commands<{
    GetFacePosition: { frame: FaceRequest }
    FacePosition: { frame: FaceRequest | null; boundingBox: FaceBox | null; landmarks: unknown[] }
  }>
}
