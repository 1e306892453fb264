import { deployment } from '@/shared/deployment'

const picture = (width: number, height: number, content: string) =>
  `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${height}" viewBox="0 0 ${width} ${height}">${content}</svg>`

const logo = (colour: string) =>
  picture(
    240,
    64,
    `<text x="8" y="48" fill="${colour}" font-family="sans-serif" font-size="48" font-weight="700">Lumora</text>`,
  )

const backdrop = (from: string, to: string, text = '') =>
  picture(
    1920,
    1080,
    `<defs><linearGradient id="g" x2="1" y2="1"><stop stop-color="${from}"/><stop offset="1" stop-color="${to}"/></linearGradient></defs>` +
      '<rect width="1920" height="1080" fill="url(#g)"/>' +
      `<text x="960" y="560" fill="#fff" font-family="sans-serif" font-size="64" text-anchor="middle">${text}</text>`,
  )

/** The storage's initial files: those that the deployment settings refer to. */
export const initialFiles: [address: string, svg: string][] = [
  [deployment.logos.colour, logo('#5096f5')],
  [deployment.logos.white, logo('#ffffff')],
  [deployment.logos.gray, logo('#9aa5b1')],
  [deployment.slidePlaceholder, backdrop('#3a3b40', '#2c2d31', 'Lumora')],
  [deployment.livePictures.background1, backdrop('#0d3b66', '#5096f5')],
  [deployment.livePictures.background2, backdrop('#4b2e83', '#d9679b')],
  [deployment.livePictures.nothingOn, backdrop('#202022', '#3a3f47', '老师暂时离开')],
  [deployment.livePictures.onlyMicrophone, backdrop('#202022', '#3a3f47', '语音授课中')],
]
