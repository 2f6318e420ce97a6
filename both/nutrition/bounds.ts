/** The limits for nutrition figures. Anything higher is a typing mistake. */

/** Kilocalories and grams in 100 g of a food. */
export const mostPer100g = { energy: 1000, protein: 100, carbs: 100, fat: 100, fiber: 100 }

/** Grams of a food in one meal, or of an equivalence. */
export const mostGrams = 10_000

/** Grams of a macronutrient in a day. */
export const mostTarget = 2000

export const mostMeals = 50
export const mostFoodsInMeal = 100

/** True if a number, or its text, is between 0 and `most`. A missing or empty figure counts as 0. */
export const isUpTo = (most: number, figure: number | string = 0): boolean =>
  Number(figure) >= 0 && Number(figure) <= most
