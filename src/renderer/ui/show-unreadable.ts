import { i18n } from './i18n'

/**
 * For the `error` event of a picture: shows in its place that there is one, which the page can't draw. Phones send
 * photos in formats that Chromium lacks, such as HEIC.
 */
export function showUnreadable({ target }: Event): void {
  const picture = target as HTMLImageElement
  const text = i18n.t('common.unreadablepicture')
  const drawing = `<svg xmlns="http://www.w3.org/2000/svg" width="480" height="300">
    <path fill="#f0f1f3" d="M0 0h480v300H0z"/>
    <path fill="none" stroke="#9b9b9b" stroke-width="6" d="M195 85h90v70h-90zM195 145l28-28 20 20 16-14 26 26M185 175l110-110"/>
    <text x="240" y="215" fill="#666" font-family="sans-serif" font-size="26" text-anchor="middle">${text}</text>
  </svg>`
  const placeholder = `data:image/svg+xml,${encodeURIComponent(drawing)}`
  if (picture.src !== placeholder) picture.src = placeholder
}
