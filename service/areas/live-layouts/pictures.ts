/*
 * Decodes the bundled pictures from their inlined data URLs and pairs each with the address it
 * belongs at, giving entries of address, bytes and media type.
 */
import { deployment } from '@/shared/deployment'
import background1 from './pictures/background-1.jpg?inline'
import background2 from './pictures/background-2.jpg?inline'
import logo from './pictures/logo.png?inline'
import nothingOn from './pictures/nothing-on.jpg?inline'
import onlyMicrophone from './pictures/only-microphone.jpg?inline'

export const liveLogoUrl = `${deployment.objectStorage.public}live/logo.png`

function storedAs(address: string, dataUrl: string): [address: string, content: Buffer, type: string] {
  // `data:image/png;base64,AAAA` gives the type `image/png` and the content `AAAA`. An address of
  // another form matches nothing, and both parts fall back to empty strings instead of throwing.
  const [, type = '', content = ''] = /^data:(.*?);base64,(.*)$/s.exec(dataUrl) ?? []
  return [address, Buffer.from(content, 'base64'), type]
}

/** Unlike the storage's other pictures these are bitmaps, because a live engine takes no SVG. */
export const livePictureFiles = [
  storedAs(deployment.livePictures.background1, background1),
  storedAs(deployment.livePictures.background2, background2),
  storedAs(deployment.livePictures.nothingOn, nothingOn),
  storedAs(deployment.livePictures.onlyMicrophone, onlyMicrophone),
  storedAs(liveLogoUrl, logo),
]
