import { FileCollection } from '@/client/platform/files/uploads'
import { call, type Input } from '@/client/platform/line/calls'

export const Documents = new FileCollection('Documents', (file, meta: Input<'uploadDocument'>[1]) =>
  call('uploadDocument', file, meta))
