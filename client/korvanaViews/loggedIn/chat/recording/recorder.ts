import { computed, onScopeDispose, ref, shallowRef, watch } from 'vue'
import { durationText, samplesPerSecond, wavOf } from '@/both/chat/wav'
import { listen } from './microphone'

export interface Recording {
  sound: Blob
  /** The address for a player. */
  address: string
  duration: string
  /** The id in `VoiceNotes` once it is uploaded, so that another try does not upload it again. */
  fileId?: string
}

/** Samples in 15 minutes. A longer recording would be too large to send. */
const mostSamples = 15 * 60 * samplesPerSecond

/** Records for the life of a component. The microphone is in use only from `start` until the recording ends. */
export function useRecorder() {
  const state = ref<'ready' | 'asking' | 'recording' | 'paused'>('ready')
  const hasFailed = ref(false)
  const finished = shallowRef<Recording>()
  const samples = ref(0)
  /** From 0 to 1. */
  const loudness = ref(0)
  const elapsed = computed(() => durationText(samples.value / samplesPerSecond))

  let blocks: Int16Array[] = []
  let listening: AbortController | undefined

  async function start(): Promise<void> {
    if (state.value !== 'ready') return
    state.value = 'asking'
    hasFailed.value = false
    const { signal } = (listening = new AbortController())
    try {
      await listen(signal, keep, finish)
      if (!signal.aborted) state.value = 'recording'
    } catch {
      if (signal.aborted) return
      drop()
      hasFailed.value = true
    }
  }

  function keep(block: Int16Array): void {
    if (state.value !== 'recording') return
    blocks.push(block)
    samples.value += block.length
    loudness.value = Math.max(loudness.value * 0.85, Math.max(...block) / 0x7fff)
    if (samples.value >= mostSamples) finish()
  }

  function pauseOrResume(): void {
    if (state.value === 'recording') state.value = 'paused'
    else if (state.value === 'paused') state.value = 'recording'
    loudness.value = 0
  }

  function finish(): void {
    if (state.value === 'asking') return
    if (blocks.length) {
      const sound = new Blob([wavOf(blocks)], { type: 'audio/wav' })
      finished.value = { sound, address: URL.createObjectURL(sound), duration: elapsed.value }
    }
    drop()
  }

  /** Discards the current recording. The last finished one stays. */
  function drop(): void {
    listening?.abort()
    state.value = 'ready'
    blocks = []
    samples.value = loudness.value = 0
  }

  watch(finished, (now, _, onCleanup) => onCleanup(() => now && URL.revokeObjectURL(now.address)))
  onScopeDispose(drop)

  return { state, hasFailed, finished, elapsed, loudness, start, pauseOrResume, finish, drop }
}
