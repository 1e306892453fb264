import { createSharedComposable } from '@vueuse/core'
import { watch } from 'vue'
import { changeBackground, setLiveBackground } from './background'
import * as layers from './output-layers'
import { getImageBlob } from './picture-cache'
import * as shapes from './picture-shapes'
import { currentLayout } from './stored-layouts'

/** A picture that can't be loaded leaves the layout and the output as they were. */
function logged<Args extends unknown[]>(name: string, operation: (...args: Args) => Promise<void>) {
  return (...args: Args): Promise<void> => operation(...args).catch(error => console.error(`${name}:`, error))
}

/** Only `getImageBlob` rejects. */
const livePictures = {
  setInnerWatermark: logged('setInnerWatermark', shapes.setInnerWatermark),
  initVideoWatermark: logged('initVideoWatermark', shapes.initVideoWatermark),
  updateVideoWatermark: logged('updateVideoWatermark', shapes.updateVideoWatermark),
  clearWatermark: shapes.clearWatermark,
  addImage: logged('addImage', shapes.addImage),
  updateImageUrl: shapes.updateImageUrl,
  updateImage: logged('updateImage', shapes.updateImage),
  deleteImage: shapes.deleteImage,
  getImageBlob,

  setLiveBackground: logged('setLiveBackground', setLiveBackground),
  changeBackground: logged('changeBackground', changeBackground),

  isPushImage: layers.isPushImage,
  pushImage: logged('pushImage', layers.pushImage),
  stopPushImage: layers.stopPushImage,
  updateResouceLevel: layers.updateResouceLevel,
  removeResouceLevel: layers.removeResouceLevel,
  restartLayerTimer: layers.restartLayerTimer,
}

/** A watermark's scale is in pixels of the output, so another quality needs them all anew. */
function rescale(): void {
  const layout = currentLayout()
  for (const { id, watermarkId } of layout?.shapes ?? []) {
    if (watermarkId) void livePictures.updateVideoWatermark(id)
  }
  if (layout?.background?.watermarkId) void livePictures.setLiveBackground(layout.background)
}

/** Everything on the output besides screen and camera. All views of a window share its state. */
export const useLivePictures = createSharedComposable(() => {
  watch(layers.outputDimensions, rescale)
  return livePictures
})
