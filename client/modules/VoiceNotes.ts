import { FileCollection } from '@/client/platform/files/uploads'
import { call, type Input } from '@/client/platform/line/calls'

export const VoiceNotes = new FileCollection('VoiceNotes', (file, meta: Input<'uploadVoiceNote'>[1]) =>
  call('uploadVoiceNote', file, meta))
