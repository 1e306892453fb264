import { lumo } from '../lumo'
import { liveAvatarWindow } from '../windows/live-avatar-window'
import { livePresetWindow, livePreviewWindow } from '../windows/live-windows'
import { answer, listen } from './answer'

export function answerLiveWindows(): void {
  listen('open-live-preset', () => livePresetWindow.show())
  listen('open-live-preview', () => livePreviewWindow.show())
  listen('close-live-preview', livePreviewWindow.close)

  listen('open-live-avatar', () => liveAvatarWindow.show())
  listen('live-avatar-enable', ({ enable }) => liveAvatarWindow.toggle(enable))
  listen('close-live-avatar', () => {
    console.log('close-live-avatar')
    liveAvatarWindow.close()
  })
  listen('live-avatar-fold', ({ fold }) => {
    console.log('live-avatar-fold:', fold)
    if (fold) liveAvatarWindow.setFoldWindow()
    else liveAvatarWindow.setUnFoldWindow()
  })
  answer('get-avatar-mediasourceid', () => liveAvatarWindow.win?.getMediaSourceId() ?? null, null)

  listen('get-camera-shm', () => {
    lumo.main.send('get-camera-shm')
    livePresetWindow.send('get-camera-shm')
  })
  listen('get-mix-shm', () => lumo.main.send('get-mix-shm'))
  listen('live-avatar-shm', ({ previewType, shmId }) =>
    liveAvatarWindow.send('live-avatar-shm', { previewType, shmId }),
  )
  listen('send-mix-shm', ({ previewType, shmId }) =>
    livePreviewWindow.send('send-mix-shm', { previewType, shmId }),
  )
  listen('live-avatar-volume', ({ volume, energy }) =>
    liveAvatarWindow.send('live-avatar-volume', { volume, energy }),
  )
  listen('change-useWebGL', ({ enable }) => liveAvatarWindow.send('change-useWebGL', { enable }))
  listen('send-msg-live-to-avatar', message => {
    if (message.op) liveAvatarWindow.send('avatar-msg', message)
  })
}
