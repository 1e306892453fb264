import type { IncomingMessage } from '@/shared/lesson-messages'
import { useStore } from '@/store'
import { onScopeDispose, shallowReactive } from 'vue'

/** What shows the slides. The phone's commands, the menu, the thumbnails and the status panel drive it. */
export interface PresentationSource {
  next: () => void
  prev: () => void
  /** `to` counts from 1. */
  navtoslide: (message: IncomingMessage<'navtoslide'>) => void
  /** Ends the show. For a view of our own this is its `handleExitFullscreen`. */
  endshow: () => void

  // Only the views of our own have these.
  handleFullscreen?: () => void
  /** Closes the document. A cloud document has none: each of its edits leads back to the waiting room for a moment. */
  handleClosedLesson?: () => void
  /** `index` counts from 0. */
  handleSwitchSlide?: (index: number) => void
  /** A slide's picture that is there before its upload. */
  localPicture?: (index: number) => string | undefined
}

type SourceKind = 'addin' | 'wps' | 'collection' | 'pdf'

const sources = shallowReactive(new Map<SourceKind, PresentationSource>())

/** Registers a source until the calling component unmounts. */
export function usePresentationSource(kind: SourceKind, source: PresentationSource): void {
  sources.set(kind, source)
  onScopeDispose(() => sources.get(kind) === source && sources.delete(kind))
}

/** The source that is on screen, if any. */
export function currentSource(): PresentationSource | undefined {
  const { state } = useStore()
  if (state.visibleAddin) return sources.get('addin')
  if (state.visibleWPS) return sources.get('wps')
  // The library's picker may be open over a PDF.
  if (state.visibleCollection && state.collection) return sources.get('collection')
  return state.pdfURL ? sources.get('pdf') : undefined
}
