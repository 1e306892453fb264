/*
 * Lets pages save, download and read pictures through the main process; a failed download or read
 * answers null, while a failed save rejects the page's call.
 */
import { readFile } from 'node:fs/promises'
import { answer } from './answer'
import { downloadPicture, savePicture } from '../addin/pictures'
import { exportedFile } from '../mac-addin/places'

export function answerAddinPictures(): void {
  answer('save-addin-picture', ({ type, content }) => savePicture(type === 'jpeg' ? 'jpeg' : 'png', content))
  answer('download-addin-picture', downloadPicture, null)
  answer(
    'read-exported-picture',
    async path => {
      const file = await exportedFile(path)
      return file ? readFile(file) : null
    },
    null,
  )
}
