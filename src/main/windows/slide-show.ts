import { AddinStatusMap } from '@/shared/constants'
import { lumo } from '../lumo'

/** The add-in's slide show is running. */
export const isScreening = (): boolean => lumo.store.state.addinStatus === AddinStatusMap.SCREENING

/** Asks the add-in to give the keyboard focus to its slide show. */
export function focusSlideShow(): void {
  lumo.store.dispatch('sendAddinMsg', { op: 'activate', active: true })
}

/** The keys that turn the slides reach the lesson's window only, so no other keeps the focus once it has been used. */
export function returnFocusToShow(): void {
  if (isScreening() || lumo.store.state.fullscreen) lumo.windows.main?.focus()
}
