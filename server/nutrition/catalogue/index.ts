import { cataloguePrefix } from '@/both/nutrition/catalogue'
import { folded } from '@/both/platform/collation'
import { isSame } from '@/both/platform/edits'
import type { Food, FoodOption } from '@/collections/nutrition'
import { now } from '@/collections/types'
import type { Services } from '@/server/platform/services'
import table from './foods.csv?raw'

/**
 * The shared catalogue of foods, which every trainer has in the library. The README names the source of its figures. No
 * cell of the table contains a comma. Names never change, because the ids are made from them.
 */
export const catalogue = table.trim().split(/\r?\n/).slice(1).map(foodOf)

function foodOf(line: string): Food {
  const [name = '', otherNames, type, energy, protein, carbs, fat, fiber, options] = line.split(',')
  return {
    _id: `${cataloguePrefix}${folded(name).replaceAll('ñ', 'ny').match(/\w+/g)?.join('-')}`,
    name,
    ...(otherNames && { otherNames: otherNames.replaceAll(';', ', ') }),
    type: type === 'generic' ? type : 'specific',
    energy: Number(energy), protein: Number(protein), carbs: Number(carbs), fat: Number(fat), fiber: Number(fiber),
    options: options ? options.split('|').map(optionOf) : [],
    ownerName: 'Korvana', public: true, removed: false,
  }
}

function optionOf(cell: string): FoodOption {
  const [optionName = '', optionValue = ''] = cell.split('=')
  return { optionName, optionValue }
}

export function catalogueFood(name: string): Food {
  const food = catalogue.find((each) => each.name === name)
  if (!food) throw new Error(`The catalogue has no food ${name}`)
  return food
}

/** Stores new foods of the table, corrects changed ones and removes those that are gone. Plans keep their copies. */
export async function completeCatalogue({ db }: Pick<Services, 'db'>): Promise<void> {
  await db.food.insertMissing(catalogue.map((food) => ({ ...food, createdAt: now(), updatedAt: now() })))
  const current = new Map(catalogue.map((food) => [food._id, food]))
  for (const stored of await db.food.find({ public: true, removed: false })) {
    if (!stored._id.startsWith(cataloguePrefix)) continue
    const food = current.get(stored._id)
    if (food && isSame(stored, { ...stored, otherNames: undefined, ...food })) continue
    await db.food.update(stored._id, (changed) => {
      if (food) Object.assign(changed, { otherNames: undefined, ...food })
      else changed.removed = true
      changed.updatedAt = now()
    })
  }
}
