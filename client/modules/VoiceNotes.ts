import { ask, type Input } from '@/client/platform/connection/calls'
import { FileCollection } from '@/client/platform/files/uploads'

export const VoiceNotes = new FileCollection('VoiceNotes', ({ name, type, size }, meta: Input<'uploadVoiceNote'>[1]) =>
  ask('uploadVoiceNote', { name, type, size }, meta))
