import { oneOf } from '@/both/platform/selector'
import { cataloguePrefix, drawingsOf } from '@/both/training/drawings'
import { now } from '@/collections/types'
import type { Services } from '@/server/platform/services'
import { lowerBody } from './lowerBody'
import { upperBody } from './upperBody'
import { wholeBody } from './wholeBody'

const idOf = (name: string) =>
  cataloguePrefix + name.toLowerCase().normalize('NFD').replace(/\p{M}/gu, '').replace(/\W+/g, '-')

/** The shared catalogue of exercises, which every trainer has in the library. */
export const catalogue = [...lowerBody, ...upperBody, ...wholeBody].map(([name, tags, description]) => {
  const _id = idOf(name)
  return { _id, name, tags, description, images: drawingsOf(_id) }
})

/** Stores the exercises that are missing, and adds drawings to those that have none. */
export async function completeCatalogue({ db }: Pick<Services, 'db'>): Promise<void> {
  const stored = await db.exercises.find({ _id: oneOf(catalogue.map(({ _id }) => _id)) }, ['images'])
  const known = new Map(stored.map((exercise) => [exercise._id, exercise]))
  for (const exercise of catalogue) {
    const { _id, images } = exercise
    if (!known.has(_id)) {
      await db.exercises.insert({
        ...exercise, url: false, ownerName: 'Korvana', public: true, removed: false, createdAt: now(), updatedAt: now(),
      })
    } else if (!known.get(_id)?.images) {
      await db.exercises.update(_id, (before) => void (before.images = images))
    }
  }
}
