import { storedName } from '@/both/people'
import { oneOf } from '@/both/platform/selector'
import type { LibraryItem } from '@/collections/library'
import type { Document } from '@/collections/types'
import type { ServerStored } from '@/server/platform/database/store'
import { inGroups } from '@/server/platform/groups'
import { owed } from '@/server/platform/owed'
import type { TransactionContext } from '@/server/platform/transaction'

/**
 * How many items of each library are changed in one transaction; between two, everybody else has his turn. Some hold
 * weeks of work, and others a few lines.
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

const signEach = owed('signatures in libraries', async ({ db }, { library, ids, author, heir }: Part) => {
  // Held from here: of two changes of a name, the later one lasts.
  const owner = await db.professionals.update(heir, () => {})
  if (!owner) return
  const signature = { owner: heir, ownerName: storedName(owner) }
  await db[library].updateAll({ _id: oneOf(ids), owner: author }, (item) => void Object.assign(item, signature))
})

/**
 * Lists show beside each item who has made it: this writes the present name of the heir on all that the author has made
 * for the team, and makes it the heir's. That may be the author, with a new name.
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
