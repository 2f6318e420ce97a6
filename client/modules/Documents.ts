import { FileCollection } from '@/client/platform/files/uploads'
import { ask, type Input } from '@/client/platform/line/calls'

export const Documents = new FileCollection('Documents', (file, meta: Input<'uploadDocument'>[1]) =>
  ask('uploadDocument', file, meta))
