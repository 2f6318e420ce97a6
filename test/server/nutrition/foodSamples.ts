import { picture } from '../files/samples'
import { fixture, type MethodSamples, type Own, type PublicationSamples } from '../rights/sample'

const food = fixture(({ insert, authored }) => insert('food', { ...authored, type: 'specific' }))
const photo = fixture((own) => picture(own, 'recipePhoto', { professionalId: own.owner.id }))
const recipe = fixture(async (own) =>
  own.insert('recipes', { ...own.authored, tags: [], images: [await photo(own.team)] }))

const writtenRecipe = async ({ team }: Own) =>
  ({ name: 'Crema', description: '', tags: ['Cena'], url: false as const, images: [await photo(team)] })

export const foodMethods: MethodSamples = {
  addFood: { by: 'trainer', args: () => ['Pan', '250', '2', '47', '9', '5', 'specific', []] },
  updateFood: {
    by: 'trainer',
    args: async (own) => [await food(own), 'Pan', '250', '2', '47', '9', '5', 'specific', []],
  },
  removeFood: { by: 'trainer', args: async (own) => [await food(own)] },
  addRecipePrivate: { by: 'trainer', args: async (own) => [await writtenRecipe(own)] },
  updateRecipe: { by: 'trainer', args: async (own) => [await writtenRecipe(own), await recipe(own)] },
  removeRecipe: { by: 'trainer', args: async (own) => [await recipe(own)] },
}

export const foodPublications: PublicationSamples = {
  allFoodforTrainer: { by: 'trainer', given: ({ team }) => food(team), args: () => [20, '', true, null, 'specific'] },
  allFood: { by: 'trainer', given: ({ team }) => food(team) },
  allFoodEditableForTrainer: { by: 'trainer', given: food },
  allRecipes: { by: 'trainer', given: ({ team }) => recipe(team), args: () => ['', true] },
  recipeById: { by: 'trainer', args: async ({ team }) => [await recipe(team)] },
  allRecipesImages: { by: 'member', given: ({ team }) => recipe(team) },
  recipesClient: { by: 'client', given: ({ team }) => recipe(team), args: ({ me }) => [me.accountId] },
}
