const rate = 16_000
const notes = [523, 659, 784, 1047]
const noteSeconds = 0.5

/** Four rising notes as a WAV file. Players go by the content, whatever the file is called. */
export function chime(): Buffer {
  const perNote = rate * noteSeconds
  const samples = Int16Array.from({ length: notes.length * perNote }, (_, at) => {
    const time = (at % perNote) / rate
    const frequency = notes[Math.floor(at / perNote)]!
    return 16_000 * (1 - time / noteSeconds) * Math.sin(2 * Math.PI * frequency * time)
  })
  const header = Buffer.alloc(44)
  header.write('RIFF')
  header.writeUInt32LE(36 + samples.byteLength, 4)
  header.write('WAVEfmt ', 8)
  header.writeUInt32LE(16, 16)
  header.writeUInt16LE(1, 20) // PCM
  header.writeUInt16LE(1, 22) // mono
  header.writeUInt32LE(rate, 24)
  header.writeUInt32LE(rate * 2, 28)
  header.writeUInt16LE(2, 32)
  header.writeUInt16LE(16, 34)
  header.write('data', 36)
  header.writeUInt32LE(samples.byteLength, 40)
  return Buffer.concat([header, Buffer.from(samples.buffer)])
}
