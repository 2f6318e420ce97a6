import { FileCollection } from '@/client/platform/files/uploads'
import { ask, type Input } from '@/client/platform/line/calls'

export const VoiceNotes = new FileCollection('VoiceNotes', (file, meta: Input<'uploadVoiceNote'>[1]) =>
  ask('uploadVoiceNote', file, meta))
