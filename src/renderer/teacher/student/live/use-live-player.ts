import { useStore } from '@/store'
import { watch, type Ref } from 'vue'
import { livePlaybackMixin } from './live-playback-mixin'
import { liveReportMixin } from './live-report-mixin'

/** Starts and stops the player and its reports as the store says. */
export function useLivePlayer({
  isLive,
  liveStatusTips,
}: {
  isLive: Ref<boolean>
  liveStatusTips: Ref<string>
}) {
  const { student } = useStore().state
  const playback = livePlaybackMixin(liveStatusTips)
  const reports = liveReportMixin(playback.createFlvPlayer)

  // A change of definition, or a new live, replaces the player. After rendering, so that its element is there.
  watch(
    [() => student.playState && student.liveURL, () => student.liveType],
    ([address], [previous]) => {
      const isVideo = student.liveType === 2
      if (address) {
        if (isVideo) playback.handleplayVideo()
        else playback.handleplay()
        reports.handleLogEvent()
      } else if (previous) {
        if (isVideo) playback.handlestopVideo()
        else playback.handlestop()
        reports.removeLiveEventListeners()
      }
    },
    { flush: 'post' },
  )

  // The player outlasts the live's end by 3 s, and plays on if another live starts meanwhile.
  watch(isLive, isOn => {
    if (!student.playState) return
    if (isOn) reports.handleLogEvent()
    else reports.removeLiveEventListeners()
  })

  watch(
    () => student.hasJoined,
    hasJoined =>
      hasJoined ? reports.handleReportInteractiveToVideoLog() : reports.removeLiveEventListeners(),
  )
}
