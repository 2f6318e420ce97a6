import { samplesPerSecond } from '@/both/chat/wav'
import capture from './capture.js?url&no-inline'

/**
 * Records from the microphone until the signal aborts, even if that happens before the person has allowed it. Has to be
 * called during a press: otherwise browsers start no sound. `lost` is called when the microphone is taken away, as by a
 * phone call, for which some browsers only mute it.
 */
export async function listen(signal: AbortSignal, heard: (block: Int16Array) => void, lost: () => void): Promise<void> {
  const atEnd = (release: () => void) => (signal.aborted ? release() : signal.addEventListener('abort', release))

  const context = new AudioContext()
  atEnd(() => void context.close())

  const stream = await navigator.mediaDevices.getUserMedia({ audio: true })
  for (const track of stream.getTracks()) {
    atEnd(() => track.stop())
    for (const event of ['ended', 'mute']) track.addEventListener(event, lost, { signal })
  }
  signal.throwIfAborted()

  await Promise.all([context.audioWorklet.addModule(capture), context.resume()])
  signal.throwIfAborted()
  const node = new AudioWorkletNode(context, 'capture', {
    channelCount: 1,
    channelCountMode: 'explicit',
    processorOptions: { samplesPerSecond },
  })
  node.port.addEventListener('message', ({ data }: MessageEvent<Int16Array>) => heard(data), { signal })
  node.port.start()
  // The node outputs silence, but some browsers run only nodes that are connected to the speakers.
  context.createMediaStreamSource(stream).connect(node).connect(context.destination)
}
