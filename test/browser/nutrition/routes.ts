import { idOf, type Ways } from '../walk/ways'

export default {
  // On phones each plan can be folded, has its own buttons, and cannot be printed.
  clientNutrition: {
    onlyAtDesks: /^(agregar más planes|desasignar plan|editar|imprimir.*|enviar|día de .*|ver opciones de .*|ayuda: total.*)$/,
  },
  nutritionPlan: [
    { from: ['nutrition', (page) => page.locator('button.list-row').first().click()] },
    { leadsTo: 'nutrition' },
  ],
  recipeView: {
    async params(line) {
      await line.subscribe('account')
      await line.subscribe('recipesClient', line.cache.collection('accounts').findOne()?._id)
      return { recipeId: idOf(line.cache.collection('recipes').findOne(({ name }) => name.includes('yogur'))) }
    },
  },
} satisfies Ways
