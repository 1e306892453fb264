import { AddinStatusMap, sceneStatusMap as Scene } from '@/shared/constants'
import { useLessonView } from '@/renderer/features/lesson/use-lesson-view'
import { useStore } from '@/store'
import { computed } from 'vue'
import { useRouter } from 'vue-router'

const scenes = (...members: Scene[]): ReadonlySet<Scene> => new Set(members)

/** A presentation fills the screen. */
export const screeningScenes = scenes(Scene.ADDINSCREENING, Scene.PDFSCREENING, Scene.COLLECTIONSCREENING)
/** Enter means "next" in these. */
export const noEnterScene = scenes(...screeningScenes, Scene.DEFAULT, Scene.PDFQUIT, Scene.COLLECTIONQUIT)
/** The lesson page's own scenes, with nothing open over it. They follow from the store. */
export const mainScenes = scenes(...noEnterScene, Scene.QR)
/** Pages that can be shown small over the slides. */
export const smallScene = scenes(Scene.OBJECTIVEDETAIL, Scene.QUIZRESULT, Scene.BOARD)

export function useMainScene() {
  const { state, dispatch } = useStore()
  const { visibleAddinStatus } = useLessonView()
  const { currentRoute } = useRouter()

  const mainScene = computed((): Scene => {
    if (visibleAddinStatus.value) return Scene.QR
    if (state.pdfURL || state.visibleWPS) return state.fullscreen ? Scene.PDFSCREENING : Scene.PDFQUIT
    if (state.visibleCollection) return state.fullscreen ? Scene.COLLECTIONSCREENING : Scene.COLLECTIONQUIT
    return state.addinStatus === AddinStatusMap.SCREENING ? Scene.ADDINSCREENING : Scene.DEFAULT
  })

  /** Gives the keys back to the lesson page, unless a routed page is open over it. */
  function handleSetMainPage(): void {
    if (currentRoute.value.name === 'teacher') dispatch('setScene', mainScene.value)
  }

  return { mainScene, handleSetMainPage }
}
