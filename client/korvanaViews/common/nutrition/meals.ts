/** Whole names bring them onto clients' devices. */
export const mealPictures = {
  breakfast: '/img/meals/breakfast.webp',
  snack: '/img/meals/snack.webp',
  dinner: '/img/meals/dinner.webp',
  shake: '/img/meals/shake.webp',
  plate: '/img/meals/plate.webp',
}

/** The soft ground that each stands on. */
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

/** Trainers name meals as they like: those without a known word are a plate. */
export const mealKind = (name = ''): MealKind => words.find(([word]) => word.test(name))?.[1] ?? 'plate'
