import type { NativeImage, Size } from 'electron'

/** A picture as the browser took it, in PNG. */
export class ShellImage implements Partial<NativeImage> {
  constructor(private readonly png: Buffer) {}

  toPNG(): Buffer {
    return this.png
  }

  toDataURL(): string {
    return `data:image/png;base64,${this.png.toString('base64')}`
  }

  isEmpty(): boolean {
    return this.png.length === 0
  }

  getSize(): Size {
    // The size stands at a fixed place of every PNG.
    return this.isEmpty()
      ? { width: 0, height: 0 }
      : { width: this.png.readUInt32BE(16), height: this.png.readUInt32BE(20) }
  }
}
