/** 16,000 samples a second, of two bytes. */
export const bytesPerSecond = 32_000
const keptSeconds = 120

/** The sound that a task has received. Only the latest is kept, because a lesson is long. */
export class ReceivedSound {
  /** Of all that has come. */
  bytes = 0
  private chunks: Buffer[] = []
  private kept = 0

  add(chunk: Buffer): void {
    this.bytes += chunk.length
    this.kept += chunk.length
    this.chunks.push(chunk)
    while (this.kept > keptSeconds * bytesPerSecond) this.kept -= this.chunks.shift()!.length
  }

  get latest(): Buffer {
    return Buffer.concat(this.chunks)
  }
}
