import { answer } from './answer'
import { downloadPicture, savePicture } from '../addin/pictures'

export function answerAddinPictures(): void {
  answer('save-addin-picture', ({ type, content }) => savePicture(type === 'jpeg' ? 'jpeg' : 'png', content))
  answer('download-addin-picture', downloadPicture, null)
}
