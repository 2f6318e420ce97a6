import { samplesPerSecond, wavOf } from '@/both/chat/wav'

const tune = [262, 330, 392, 523, 392, 523]

/** Generates the sound of a voice note: a few soft notes, two a second. */
export function hum(seconds: number): Buffer {
  const samples = Int16Array.from({ length: seconds * samplesPerSecond }, (_, index) => {
    const time = index / samplesPerSecond
    const pitch = tune[Math.floor(time * 2) % tune.length] ?? 0
    return 6000 * Math.sin(2 * Math.PI * pitch * time) * Math.sin(2 * Math.PI * time) ** 2
  })
  return Buffer.from(wavOf([samples]))
}
