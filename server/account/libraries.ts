import type { LibraryItem } from '@/collections/library'
import type { Services } from '@/server/platform/services'

type Author = Pick<LibraryItem, 'owner' | 'team'>

/** Lists show beside each item who has made it: this changes whose name that is on all that somebody has made. */
export async function signLibraries(
  { db }: Pick<Services, 'db'>, author: Author, signature: Partial<Pick<LibraryItem, 'owner' | 'ownerName'>>,
): Promise<void> {
  const { exercises, filesForClients, food, nutritionPlans, programs, recipes, videoSessions, workouts } = db
  const sign = (item: Partial<LibraryItem>) => void Object.assign(item, signature)
  for (const items of [exercises, filesForClients, food, nutritionPlans, programs, recipes, videoSessions, workouts]) {
    await items.updateAll({ team: author.team, owner: author.owner }, sign)
  }
}
