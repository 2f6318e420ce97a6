import { ask, type Input } from '@/client/platform/connection/calls'
import { FileCollection } from '@/client/platform/files/uploads'

export const Documents = new FileCollection('Documents', ({ name, type, size }, meta: Input<'uploadDocument'>[1]) =>
  ask('uploadDocument', { name, type, size }, meta))
