/*
 * Draws the small SVG pictures and lists them, together with a sound, as the files the storage
 * holds from its start. The storage writes the list to disk whenever it is cleared and takes each
 * key from the path of the address, so a download finds the file under the address in the
 * deployment settings. An entry without a type is stored as SVG, which is why the sound has to
 * name its own.
 */
import { deployment } from '@/shared/deployment'
import { templateFiles } from '../areas/director-schemes/pictures'
import { livePictureFiles } from '../areas/live-layouts/pictures'
import { chime } from './chime'

/**
 * The view box equals the size, so coordinates in `content` are pixels. `content` goes in
 * unescaped and must already be valid markup.
 */
const picture = (width: number, height: number, content: string) =>
  `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${height}" viewBox="0 0 ${width} ${height}">${content}</svg>`

const logo = (colour: string, name = 'Lumora') =>
  picture(
    240,
    64,
    `<text x="8" y="48" fill="${colour}" font-family="sans-serif" font-size="48" font-weight="700">${name}</text>`,
  )

/**
 * The gradient runs from the top left corner to the bottom right, as its start defaults to 0, 0.
 */
const backdrop = (from: string, to: string, text: string) =>
  picture(
    1920,
    1080,
    `<defs><linearGradient id="g" x2="1" y2="1"><stop stop-color="${from}"/><stop offset="1" stop-color="${to}"/></linearGradient></defs>` +
      '<rect width="1920" height="1080" fill="url(#g)"/>' +
      `<text x="960" y="560" fill="#fff" font-family="sans-serif" font-size="64" text-anchor="middle">${text}</text>`,
  )

/** Two tiles with a link between them: a person and a camera. */
const meetingBinding = picture(
  112,
  60,
  '<g fill="#5096f5"><rect y="10" width="40" height="40" rx="10"/><rect x="72" y="10" width="40" height="40" rx="10"/></g>' +
    '<path d="M47 26h18l-4-4M65 34H47l4 4" fill="none" stroke="#9aa5b1" stroke-width="2"/>' +
    '<g fill="#fff"><circle cx="20" cy="25" r="6"/><path d="M9 42a11 9 0 0 1 22 0z"/>' +
    '<rect x="79" y="22" width="18" height="16" rx="3"/><path d="M98 28l7-5v14l-7-5z"/></g>',
)

/** The storage's initial files: those that the deployment settings refer to. */
export const initialFiles: [address: string, content: string | Buffer, type?: string][] = [
  [deployment.logos.colour, logo('#5096f5')],
  [deployment.logos.white, logo('#ffffff')],
  [deployment.logos.gray, logo('#9aa5b1')],
  [deployment.logos.meetingBinding, meetingBinding],
  [deployment.logos.tencentMeeting, logo('#5096f5', '腾讯会议')],
  [deployment.slidePlaceholder, backdrop('#3a3b40', '#2c2d31', 'Lumora')],
  ...livePictureFiles,
  ...templateFiles,
  [deployment.speakerTestSound, chime(), 'audio/wav'],
]
