import type { LibraryItem, Media } from './library'

export type FoodType = 'specific' | 'generic' | 'supplement'

/** Kilocalories and grams. Stored values are numbers or decimal texts, and readers take both. */
export interface Nutrients {
  energy: number | string
  protein: number | string
  carbs: number | string
  fat: number | string
  fiber?: number | string
}

/** A food, with the nutrients of 100 g. Foods of the shared catalogue have no owner. */
export interface Food extends Partial<LibraryItem>, Nutrients {
  _id: string
  name: string
  /** Other names, by which people can find it. */
  otherNames?: string
  type: FoodType
  /** Only for generic foods: what may replace 100 g. */
  options?: FoodOption[]
}

export interface FoodOption {
  optionName: string
  /** Grams, as typed; may be empty. */
  optionValue: string
}

/**
 * A plan of the library, or a client's copy. A copy may lack the library fields, and has an id of its own: "plan",
 * followed by the milliseconds of its creation.
 */
export interface NutritionPlan extends Partial<LibraryItem> {
  _id: string
  name: string
  description: string
  valuesTarget: ValuesTarget
  valuesPlan: ValuesPlan
  meals: Meal[]
  outline?: PlanOutline
}

/** A summary of a plan's meals for lists, which do not load them. Updated whenever a plan of the library is stored. */
export interface PlanOutline {
  /** The first meals. */
  meals: Pick<Meal, 'mealName'>[]
  drawsOnCatalogue: boolean
}

/** The trainer's targets in whole grams. The energy follows from them. */
export interface ValuesTarget {
  fat: number
  carbs: number
  protein: number
  fiber: number
  energy: number
}

/** Totals of all foods: the number 0 in a new plan, then texts with two decimals. */
export interface ValuesPlan {
  currentEnergy: number | string
  currentFat: number | string
  currentCarbs: number | string
  currentProtein: number | string
  currentFiber: number | string
}

export interface Meal {
  mealId: number
  mealName: string
  mealDescription?: string
  foodInTheMeal: MealFood[]
}

/** A copy of a food as it was when added. */
export interface MealFood extends Food {
  /** The quantity in the meal in grams, and its nutrients. */
  valuesQuantity: Nutrients & { quantity: number | string }
}

export interface Recipe extends LibraryItem, Media {
  description: string
  tags: string[]
}
