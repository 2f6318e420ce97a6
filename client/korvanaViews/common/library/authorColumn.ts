import { properName } from '@/both/people'
import type { LibraryItem } from '@/collections/library'
import type { GridColumn } from '../grid/grid'
import { isOwn } from './mayEdit'

/** Returns the column with the author of a library's item. */
export const authorColumn = (header = 'Creador'): GridColumn<Partial<Pick<LibraryItem, 'owner' | 'ownerName'>>> => ({
  id: 'ownerName',
  header,
  value: ({ ownerName }) => ownerName && properName(ownerName),
  trainers: ({ owner }) => (owner ? [owner] : []),
  labelled: true,
  isRedundant: isOwn,
})
