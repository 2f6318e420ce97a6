import { call, type Input } from '@/client/platform/calls'
import { FileCollection } from '@/client/platform/uploads'

export const VoiceNotes = new FileCollection('VoiceNotes', (file, meta: Input<'uploadVoiceNote'>[1]) =>
  call('uploadVoiceNote', file, meta),
)
