import { useI18n } from '@/renderer/ui/i18n'
import { useFailureToast } from '@/renderer/ui/use-failure-toast'
import { useToast } from '@/renderer/ui/use-toast'
import { createEventHook } from '@vueuse/core'
import { inject, onBeforeUnmount, provide, type InjectionKey } from 'vue'
import { programsMixin } from '../../common/programs-mixin'
import { useSchemeSaver } from './scheme-saver'
import { useSlideList } from './slide-list'
import { useSnapshot } from './use-snapshot'
import { useWorkingSlides } from './working-slides'

function createEditor() {
  const { t } = useI18n()
  const toast = useToast()
  const slides = useWorkingSlides()
  const saver = useSchemeSaver(slides, {
    onSaved: programsMixin().updateSaveTips,
    onFailed: willRetry =>
      toast({
        type: 'error',
        message: t(willRetry ? 'director.SaveRetrying' : 'director.SaveFailed'),
        duration: 5000,
      }),
  })
  const snapshot = useSnapshot(slides)
  const { visit, editSlide, editSlides, selectSlide, onFlush, onSlideChange } = slides
  const { saveNow, savePending } = saver
  const formsSaving = createEventHook<void>()

  const editor = {
    ...{ visit, editSlide, editSlides, selectSlide, onFlush, onSlideChange },
    ...{ saveNow, savePending },
    /** Saves what is typed into the forms beside the slides. False if that failed, which the teacher has been told. */
    saveForms: async (): Promise<boolean> => !(await formsSaving.trigger()).includes(false),
    /** The listener returns false if it could not save. */
    onSaveForms: formsSaving.on,
    ...useSlideList(slides, saver, { addSnapshot: snapshot.addSnapshot, showFailure: useFailureToast() }),
    addSnapshot: snapshot.addSnapshot,
    recordEdits: snapshot.recordEdits,
    undo: snapshot.undo,
  }
  return { editor, slides, saver, snapshot }
}

export type EditorSession = ReturnType<typeof createEditor>
export type Editor = EditorSession['editor']

const key: InjectionKey<Editor> = Symbol('editor')

/** For the editor page: one opening of a scheme, which ends with a save of what is unsaved. */
export function provideEditor(): EditorSession {
  // Registered first, so that it runs while the texts and the listeners for their edits are still there.
  onBeforeUnmount(() => {
    void session.editor.saveForms()
    session.slides.flush()
  })
  const session = createEditor()
  provide(key, session.editor)
  return session
}

/** How components inside the editor change, undo and save the scheme. They never dispatch `setSlides`. */
export function useEditor(): Editor {
  return inject(key)!
}
