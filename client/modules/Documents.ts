import { call, type Input } from '@/client/platform/calls'
import { FileCollection } from '@/client/platform/uploads'

export const Documents = new FileCollection('Documents', (file, meta: Input<'uploadDocument'>[1]) =>
  call('uploadDocument', file, meta),
)
