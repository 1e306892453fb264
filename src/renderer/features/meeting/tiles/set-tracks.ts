/** Plays the track of a producer or consumer in the element. Without a track, it clears the element. */
export function _setTracks(element: HTMLMediaElement, source?: { track?: MediaStreamTrack | null }): void {
  const track = source?.track
  if (!track) {
    element.srcObject = null
    return
  }
  // Attaching the same track again would make the picture flicker.
  if (element.srcObject instanceof MediaStream && element.srcObject.getTracks().includes(track)) return

  const name = element instanceof HTMLVideoElement ? 'videoEl' : 'audioElem'
  const play = () => void element.play().catch(error => console.warn(`${name}.play() failed:%o`, error))
  element.srcObject = new MediaStream([track])
  element.oncanplay = play
  play()
}
