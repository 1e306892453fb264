/** Runs a classic script, for libraries that do not work when bundled. */
export function loadScript(src: string): Promise<void> {
  return new Promise((resolve, reject) => {
    const script = Object.assign(document.createElement('script'), {
      src,
      onload: () => resolve(),
      onerror: () => reject(new Error('加载失败')),
    })
    document.head.append(script)
  })
}
