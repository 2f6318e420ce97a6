import { oneOf } from '@/both/platform/selector'
import { now } from '@/collections/types'
import type { Services } from '@/server/platform/services'
import { lowerBody } from './lowerBody'
import { upperBody } from './upperBody'
import { wholeBody } from './wholeBody'

const idOf = (name: string) =>
  `korvana-${name.toLowerCase().normalize('NFD').replace(/\p{M}/gu, '').replace(/\W+/g, '-')}`

/** The exercises that every trainer finds in his library. */
export const catalogue = [...lowerBody, ...upperBody, ...wholeBody]
  .map(([name, tags, description]) => ({ _id: idOf(name), name, tags, description }))

/** Stores those that are not there yet. */
export async function completeCatalogue({ db }: Pick<Services, 'db'>): Promise<void> {
  const stored = await db.exercises.find({ _id: oneOf(catalogue.map(({ _id }) => _id)) }, ['name'])
  const known = new Set(stored.map(({ _id }) => _id))
  for (const exercise of catalogue.filter(({ _id }) => !known.has(_id))) {
    await db.exercises.insert({
      ...exercise, url: false, images: false,
      ownerName: 'Korvana', public: true, removed: false, createdAt: now(), updatedAt: now(),
    })
  }
}
