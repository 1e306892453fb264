/*
 * Applies a roll call setting to the store first and then saves it, without waiting for the
 * result. Each choice saves only its own field, together with the current lesson's id.
 */
import type { RollcallModel, RollcallRange } from '@/shared/constants'
import type { UserConfig } from '@/shared/records/settings'
import { useStore } from '@/store'
import { useSaveConfig } from '../../common/save-config'

/** Mode and range apply at once and are saved for later lessons. */
export function useRollcallSettings() {
  const { state, dispatch } = useStore()

  const saveConfig = useSaveConfig()
  const updateUserConfig = (config: UserConfig) => saveConfig({ ...config, lessonId: state.lesson?.lessonId })

  function chooseModel(model: RollcallModel): void {
    dispatch('setRollcallModel', model)
    void updateUserConfig({ random_type: model })
  }

  function chooseRange(range: RollcallRange): void {
    dispatch('setRollcallRange', range)
    void updateUserConfig({ rollCallRangeState: range })
  }

  return { chooseModel, chooseRange }
}
