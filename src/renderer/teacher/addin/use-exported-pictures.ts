import { bridge } from '@/renderer/common/bridge'
import { useStore } from '@/store'
import { onScopeDispose, shallowReactive } from 'vue'

/** Returns a slide's picture as PowerPoint on macOS has exported it, as long as the service does not have it. */
export function useExportedPictures(): (index: number) => string | undefined {
  const { state } = useStore()
  const asked = new Set<string>()
  /** Object URLs by the path of the file. */
  const pictures = shallowReactive(new Map<string, string>())
  onScopeDispose(() => pictures.forEach(url => URL.revokeObjectURL(url)))

  async function read(path: string): Promise<void> {
    asked.add(path)
    const content = await bridge.invoke('read-exported-picture', path)
    // The browser recognises all other types by itself.
    const type = path.endsWith('.svg') ? 'image/svg+xml' : undefined
    if (content) pictures.set(path, URL.createObjectURL(new Blob([content], { type })))
    // PowerPoint may report a picture before the system has written it.
    else asked.delete(path)
  }

  return index => {
    const { cover, coverLocalPath: path } = state.addin.slides?.[index] ?? {}
    if (cover || !path) return undefined
    if (!asked.has(path)) void read(path)
    return pictures.get(path)
  }
}
