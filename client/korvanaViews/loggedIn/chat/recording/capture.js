/* global AudioWorkletProcessor, registerProcessor, sampleRate */

// An audio worklet. It reduces the microphone's sound to the wanted sample rate, and passes it on in blocks. Not every
// browser connects a microphone to an audio context of another rate.

const blockLength = 512

registerProcessor('capture', class extends AudioWorkletProcessor {
  block = new Int16Array(blockLength)
  filled = 0
  sum = 0
  count = 0
  due = 0

  constructor({ processorOptions }) {
    super()
    this.step = processorOptions.samplesPerSecond / sampleRate
  }

  process([[sound = []]]) {
    for (const sample of sound) {
      this.sum += sample
      this.count++
      this.due += this.step
      if (this.due < 1) continue
      for (; this.due >= 1; this.due--) this.keep(this.sum / this.count)
      this.sum = this.count = 0
    }
    return true
  }

  keep(sample) {
    this.block[this.filled++] = Math.max(-1, Math.min(1, sample)) * 0x7fff
    if (this.filled < blockLength) return
    this.port.postMessage(this.block)
    this.filled = 0
  }
})
