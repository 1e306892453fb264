/**
 * Captures a box without drawing it: the blob holds its text, labelled as JPEG.
 */
export async function loadPictures(): Promise<void> {}

/** Each picture takes its time. */
export async function captureBox(box: HTMLElement): Promise<Blob> {
  await new Promise(resolve => setTimeout(resolve, 300))
  return new Blob([box.textContent ?? ''], { type: 'image/jpeg' })
}
