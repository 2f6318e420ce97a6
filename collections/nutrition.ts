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

/** Its nutrients are those of 100 g. Foods of the shared catalogue have no owner. */
export interface Food extends Partial<LibraryItem>, Nutrients {
  _id: string
  name: string
  /** By which people look for it too. */
  otherNames?: string
  type: FoodType
  /** Of generic foods: what 100 g may be swapped for. */
  options?: FoodOption[]
}

export interface FoodOption {
  optionName: string
  /** Grams, as typed; may be empty. */
  optionValue: string
}

/**
 * A plan of the library, or a client's copy, which may lack the library fields and has an id of its own:
 * "plan" followed by the milliseconds of its making.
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

/** What lists show of the meals, which they leave out: made of them whenever a plan of the library is stored. */
export interface PlanOutline {
  /** The first of them. */
  meals: Pick<Meal, 'mealName'>[]
  drawsOnCatalogue: boolean
}

/** What the trainer aims at, in whole grams; the energy follows from them. */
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

/** A copy of the food as it was when added. */
export interface MealFood extends Food {
  /** The nutrients of the quantity, in grams, that the meal holds. */
  valuesQuantity: Nutrients & { quantity: number | string }
}

export interface Recipe extends LibraryItem, Media {
  description: string
  tags: string[]
}
