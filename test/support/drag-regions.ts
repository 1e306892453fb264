import type { Page } from 'playwright-core'

/**
 * The visible controls that get no clicks because a drag region takes them. In Electron the last region in
 * document order that contains a point decides, whatever is painted on top.
 */
export const deadControls = (page: Page) =>
  page.evaluate<string[]>(`(() => {
    const all = [...document.querySelectorAll('*')]
    const regions = all
      .map(element => ({ style: getComputedStyle(element), box: element.getBoundingClientRect() }))
      .filter(({ style }) => style.visibility === 'visible' && /drag/.test(style.webkitAppRegion))
    return all
      .filter(element => {
        const isControl = element.matches('button, a, input, textarea, select, iframe, label')
        if (!isControl && getComputedStyle(element).cursor !== 'pointer') return false
        const { left, top, width, height } = element.getBoundingClientRect()
        const [x, y] = [left + width / 2, top + height / 2]
        if (!element.contains(document.elementFromPoint(x, y))) return false
        const region = regions.findLast(({ box }) => x >= box.left && x < box.right && y >= box.top && y < box.bottom)
        return region?.style.webkitAppRegion === 'drag'
      })
      .map(element => element.outerHTML.slice(0, 120))
  })()`)
