import { ask, type Input } from '@/client/platform/connection/calls'
import { FileCollection } from '@/client/platform/files/uploads'

export const Documents = new FileCollection('Documents', (file, meta: Input<'uploadDocument'>[1]) =>
  ask('uploadDocument', file, meta))
