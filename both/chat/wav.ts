/** Voice notes are WAV files of one channel, with 16 bits a sample: enough for speech, and played everywhere. */

export const samplesPerSecond = 16_000

const headerBytes = 44

export function wavOf(blocks: readonly Int16Array[]): ArrayBuffer {
  const soundBytes = blocks.reduce((sum, block) => sum + block.byteLength, 0)
  const file = new DataView(new ArrayBuffer(headerBytes + soundBytes))
  let at = 0
  const word = (text: string) => [...text].forEach((letter) => file.setUint8(at++, letter.charCodeAt(0)))
  const short = (value: number) => file.setInt16((at += 2) - 2, value, true)
  const long = (value: number) => file.setUint32((at += 4) - 4, value, true)

  word('RIFF')
  long(headerBytes - 8 + soundBytes)
  word('WAVEfmt ')
  long(16) // the length of the description that follows
  short(1) // not compressed
  short(1) // channels
  long(samplesPerSecond)
  long(samplesPerSecond * 2) // bytes a second
  short(2) // bytes a sample
  short(16) // bits a sample
  word('data')
  long(soundBytes)
  for (const block of blocks) block.forEach(short)
  return file.buffer
}

/** Returns a duration as text, such as "02:35". */
export const durationText = (seconds: number): string =>
  [(seconds / 60) % 60, seconds % 60].map((part) => String(Math.floor(part)).padStart(2, '0')).join(':')
