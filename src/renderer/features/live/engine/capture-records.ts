/*
 * Asks the main process for the screens or windows that can be captured and reshapes them into the
 * engine's records.
 */
import { bridge } from '@/renderer/common/bridge'
import type { CaptureRecord } from '@/shared/live-engine'

/**
 * Decodes what follows the comma: "data:image/png;base64,QUJD" gives the bytes 65, 66, 67. Without
 * a comma the result is empty.
 */
const bytesOf = (dataUrl: string) =>
  Uint8Array.from(atob(dataUrl.split(',')[1] ?? ''), text => text.charCodeAt(0))

export async function listCaptureRecords(type: 'screen' | 'window'): Promise<CaptureRecord[]> {
  const sources = await bridge.invoke('DESKTOP_CAPTURER_GET_SOURCES', {
    types: [type],
    thumbnailSize: { width: 224, height: 180 },
  })
  return sources.map(({ id, name, display_id, thumbnail }) => ({
    capture_id: id,
    display_id,
    window_name: name,
    app_name: '',
    thumbnail_data: bytesOf(thumbnail),
  }))
}
