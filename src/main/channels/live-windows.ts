import { lumo } from '../lumo'
import { liveAvatarWindow } from '../windows/live-avatar-window'
import { livePresetWindow, livePreviewWindow } from '../windows/live-windows'
import { answer, listen } from './answer'

export function answerLiveWindows(): void {
  listen('open-live-preset', () => livePresetWindow.show())
  listen('open-live-preview', () => livePreviewWindow.show())
  listen('close-live-preview', livePreviewWindow.close)

  listen('open-live-avatar', (_options, win) => liveAvatarWindow.enable(win, true))
  listen('live-avatar-enable', ({ enable }, win) => liveAvatarWindow.enable(win, enable))
  listen('close-live-avatar', (_none, win) => {
    console.log('close-live-avatar')
    liveAvatarWindow.release(win)
  })
  listen('live-avatar-fold', ({ fold }) => {
    console.log('live-avatar-fold:', fold)
    if (fold) liveAvatarWindow.setFoldWindow()
    else liveAvatarWindow.setUnFoldWindow()
  })
  listen('live-avatar-pressed', liveAvatarWindow.onUsed)
  answer(
    'get-avatar-mediasourceid',
    (_none, win) => (liveAvatarWindow.belongsTo(win) && liveAvatarWindow.win?.getMediaSourceId()) || null,
    null,
  )

  listen('get-camera-shm', () => {
    lumo.main.send('get-camera-shm')
    livePresetWindow.send('get-camera-shm')
  })
  listen('get-mix-shm', () => lumo.main.send('get-mix-shm'))
  listen('live-avatar-shm', ({ previewType, shmId }, win) =>
    liveAvatarWindow.sendFrom(win, 'live-avatar-shm', { previewType, shmId }),
  )
  listen('send-mix-shm', ({ previewType, shmId }) =>
    livePreviewWindow.send('send-mix-shm', { previewType, shmId }),
  )
  listen('live-avatar-volume', ({ volume, energy }, win) =>
    liveAvatarWindow.sendFrom(win, 'live-avatar-volume', { volume, energy }),
  )
  listen('change-useWebGL', ({ enable }, win) =>
    liveAvatarWindow.sendFrom(win, 'change-useWebGL', { enable }),
  )
  listen('send-msg-live-to-avatar', (message, win) => {
    if (message.op) liveAvatarWindow.sendFrom(win, 'avatar-msg', message)
  })
}
