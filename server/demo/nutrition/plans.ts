import { portionOf, recalculateValuesPlan, totalsOf, valuesFor } from '@/both/nutrition/planFigures'
import { outlineOf } from '@/both/nutrition/rows'
import type { NutritionPlan } from '@/collections/nutrition'
import { catalogueFood } from '@/server/nutrition/catalogue'
import { clientNamed, records } from '../records'
import { writtenBy } from '../training'

/** Three plans of the library. Marta has been given two, and Javier one. */
export default records(async (studio) => {
  const { db, laura, diego } = studio
  const written = [[trainingDay, laura, 40], [restDay, laura, 32], [losingFat, diego, 12]] as const
  for (const [plan, author, daysAgo] of written) {
    await db.nutritionPlans.insert({ ...plan, outline: outlineOf(plan), ...writtenBy(studio, author, daysAgo) })
  }

  for (const [name, given] of Object.entries({ Marta: [trainingDay, restDay], Javier: [losingFat] })) {
    const plan = given.map((each, index) => ({ ...each, _id: `plan${Date.now() + index}` }))
    await db.clients.update(clientNamed(studio, name)._id, (client) => void (client.nutrition = { plan }))
  }
})

type Menu = [name: string, description: string, grams: Record<string, number>][]

function planOf(
  name: string,
  description: string,
  [protein, carbs, fat]: [number, number, number],
  menu: Menu,
): Omit<NutritionPlan, '_id'> {
  const meals = menu.map(([mealName, mealDescription, grams], index) => ({
    mealId: index + 1,
    mealName,
    mealDescription,
    foodInTheMeal: Object.entries(grams).map(([food, quantity]) =>
      ({ ...portionOf(catalogueFood(food)), valuesQuantity: valuesFor(catalogueFood(food), String(quantity)) })),
  }))
  const valuesTarget = { protein, carbs, fat, fiber: 0, energy: 0 }
  return recalculateValuesPlan({ name, description, valuesTarget, valuesPlan: totalsOf({ meals }), meals })
}

const oil = 'Aceite de oliva virgen extra'

const trainingDay = planOf(
  'Día de entrenamiento',
  'Para los días en que entrenas. Pesa los alimentos en crudo y bebe unos dos litros de agua.',
  [120, 255, 70],
  [
    ['Desayuno', 'Cuece la avena en la leche y añade el plátano al final.', {
      'Copos de avena': 60, 'Leche semidesnatada': 250, 'Plátano': 120, 'Nueces': 15,
    }],
    ['Comida', 'La carne, a la plancha o al horno.', {
      'Cereales en crudo': 75, 'Carne magra': 150, 'Verdura': 200, [oil]: 15,
    }],
    ['Merienda', 'Hora y media antes de entrenar.', {
      'Pan integral': 60, 'Fiambre de pechuga de pavo': 40, 'Fruta': 150,
    }],
    ['Cena', '', { 'Salmón crudo': 125, 'Patata cruda': 250, 'Espárragos verdes crudos': 150, [oil]: 10 }],
  ],
)

const restDay = planOf(
  'Día de descanso',
  'Algo menos de hidratos, y la misma proteína.',
  [115, 170, 75],
  [
    ['Desayuno', '', { 'Pan integral': 70, 'Huevo crudo': 120, 'Tomate crudo': 100, 'Aguacate': 50 }],
    ['Comida', 'En ensalada o en guiso.', {
      'Legumbre cocida': 250, 'Atún al natural escurrido': 60, 'Verdura': 200, [oil]: 15,
    }],
    ['Merienda', '', { 'Yogur natural': 125, 'Fruta': 200, 'Frutos secos': 25 }],
    ['Cena', '', { 'Pescado blanco': 175, 'Boniato crudo': 200, 'Calabacín crudo': 200, [oil]: 10 }],
  ],
)

const losingFat = planOf(
  'Pérdida de grasa - Mes 1',
  'Platos grandes y con mucha verdura, para no pasar hambre. Lo revisamos en cuatro semanas.',
  [170, 205, 60],
  [
    ['Desayuno', '', {
      'Queso fresco batido 0 %': 250, 'Copos de avena': 50, 'Arándanos': 100, 'Almendras crudas': 15,
    }],
    ['Comida', 'Puedes dejarla hecha la víspera.', {
      'Arroz integral crudo': 80, 'Carne magra': 200, 'Verdura': 250, [oil]: 10,
    }],
    ['Merienda', '', { 'Pan integral': 50, 'Jamón curado sin grasa': 40, 'Fruta': 200 }],
    ['Cena', '', { 'Pescado blanco': 200, 'Huevo cocido': 60, 'Patata cruda': 200, 'Brócoli crudo': 200, [oil]: 10 }],
  ],
)
