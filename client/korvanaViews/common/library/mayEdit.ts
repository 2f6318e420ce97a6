import { ownTrainer } from '@/client/platform/accounts/people'
import type { LibraryItem } from '@/collections/library'

export const isOwn = ({ owner }: Partial<Pick<LibraryItem, 'owner'>>): boolean =>
  owner !== undefined && owner === ownTrainer.value?._id

/** True if the signed-in trainer is the item's author. Nobody may change the shared catalogue. */
export const mayEdit = (item: Partial<Pick<LibraryItem, 'owner' | 'public'>>): boolean =>
  !item.public && isOwn(item)
