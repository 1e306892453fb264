import { API } from '@/renderer/common/api'
import { callService } from '@/renderer/common/call-service'
import type { RollcallModel, RollcallRange } from '@/shared/constants'
import type { UserConfig } from '@/shared/records/settings'
import { useStore } from '@/store'

/** Mode and range apply at once and are saved for later lessons. A failed save shows nothing. */
export function useRollcallSettings() {
  const { state, dispatch } = useStore()

  const updateUserConfig = (config: UserConfig) =>
    callService('POST', API.index.update_config, { ...config, lessonId: state.lesson?.lessonId })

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
