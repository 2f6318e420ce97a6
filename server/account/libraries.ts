import { storedName } from '@/both/people'
import { oneOf } from '@/both/platform/selector'
import type { LibraryItem } from '@/collections/library'
import type { Document } from '@/collections/types'
import type { ServerStored } from '@/server/platform/database/store'
import { inGroups } from '@/server/platform/groups'
import { outboxWork } from '@/server/platform/outbox'
import type { TransactionContext } from '@/server/platform/transaction'

/**
 * Items of each library that are changed in one transaction. Other people have their turn between two transactions.
 * Some items hold weeks of work, and others a few lines.
 */
const signedAtOnce = {
  exercises: 20, filesForClients: 20, food: 20, nutritionPlans: 5, programs: 1, recipes: 20, videoSessions: 20,
  workouts: 5,
} as const
type Library = keyof typeof signedAtOnce
export const libraries = Object.keys(signedAtOnce) as Library[]

interface Part {
  library: Library
  ids: string[]
  author: string
  heir: string
}

const signEach = outboxWork('signatures in libraries', async ({ db }, { library, ids, author, heir }: Part) => {
  // Locks the record of the new author, so that of two changes of a name the later one wins.
  const owner = await db.professionals.update(heir, () => {})
  if (!owner) return
  const signature = { owner: heir, ownerName: storedName(owner) }
  await db[library].updateAll({ _id: oneOf(ids), owner: author }, (item) => void Object.assign(item, signature))
})

/**
 * Makes `heir` the author of all library items that `author` has made for the team, and writes the present name on
 * them, which lists show. By default the author stays, and only the name is new.
 */
export async function signLibraries(
  context: TransactionContext, team: string, author: string, heir = author,
): Promise<void> {
  const parts: Part[] = []
  for (const library of libraries) {
    const items: Pick<ServerStored<Document & Partial<LibraryItem>>, 'find'> = context.db[library]
    const ids = (await items.find({ team, owner: author }, [])).map(({ _id }) => _id)
    parts.push(...inGroups(ids, signedAtOnce[library]).map((some) => ({ library, ids: some, author, heir })))
  }
  await signEach(context, parts)
}
