/** Whole addresses, since the build searches the code for them to list the pictures that clients' devices store. */
export const mealPictures = {
  breakfast: '/img/meals/breakfast.webp',
  snack: '/img/meals/snack.webp',
  dinner: '/img/meals/dinner.webp',
  shake: '/img/meals/shake.webp',
  plate: '/img/meals/plate.webp',
}

/** The background colours of the meals. */
export const mealGrounds = {
  breakfast: '#fdeecb',
  snack: '#fde3dd',
  dinner: '#e3e5fb',
  shake: '#dceefb',
  plate: '#ddf1e0',
}

export type MealKind = keyof typeof mealPictures

const words: [RegExp, MealKind][] = [
  [/desayun/i, 'breakfast'],
  [/merienda|almuerzo|media mañana|media tarde|tentempié|snack/i, 'snack'],
  [/cena|noche|dormir/i, 'dinner'],
  [/entren|batido/i, 'shake'],
]

/** Returns the kind of a meal by its name. Trainers choose the names: those without a known word are a plate. */
export const mealKind = (name = ''): MealKind => words.find(([word]) => word.test(name))?.[1] ?? 'plate'
