/** The toasts that confirm a switch of the user's microphone or camera. */
export const switchTexts = {
  audio: { on: 'meeting.micunmuted', off: 'meeting.micmuted' },
  video: { on: 'meeting.cameraunmuted', off: 'meeting.cameramuted' },
} as const
