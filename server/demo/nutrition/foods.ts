import type { Content } from '@/both/library'
import type { Food } from '@/collections/nutrition'
import { completeCatalogue } from '@/server/nutrition/catalogue'
import { records } from '../records'
import { writtenBy } from '../training'

/** The studio's own foods, beside the shared catalogue. */
export default records(async (studio) => {
  const { db, laura, diego } = studio
  await completeCatalogue(studio)
  const store = (food: Content<Food>, author = laura) =>
    db.food.insert({ options: [], ...food, ...writtenBy(studio, author, 80) })
  return {
    whey: await store({ name: 'Proteína de suero', type: 'supplement', ...per100g(380, 78, 6, 4.9, 0) }),
    creatine: await store({ name: 'Creatina monohidrato', type: 'supplement', ...per100g(0, 0, 0, 0, 0) }, diego),
    granola: await store({ name: 'Granola casera', type: 'specific', ...per100g(448, 12, 52, 19.5, 8.2) }),
    bread: await store({
      name: 'Pan o tostadas', type: 'generic', ...per100g(250, 9, 47, 1.8, 5),
      options: [
        { optionName: 'Pan integral', optionValue: '100' },
        { optionName: 'Copos de avena', optionValue: '70' },
        { optionName: 'Tortitas de maíz', optionValue: '65' },
      ],
    }),
  }
})

const per100g = (energy: number, protein: number, carbs: number, fat: number, fiber: number) =>
  ({ energy, protein, carbs, fat, fiber })
