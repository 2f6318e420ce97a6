import { ownTrainer } from '@/client/platform/accounts/people'
import type { LibraryItem } from '@/collections/library'

export const isOwn = ({ owner }: Partial<Pick<LibraryItem, 'owner'>>): boolean =>
  owner !== undefined && owner === ownTrainer.value?._id

/** Only its author changes an item of a library, and nobody one of the shared catalogue. */
export const mayEdit = (item: Partial<Pick<LibraryItem, 'owner' | 'public'>>): boolean =>
  !item.public && isOwn(item)
