import { itemDialog } from '@/client/korvanaViews/common/library/itemDialog'
import { Recipes } from '@/client/platform/collections'

export const { open: openRecipe, use: useRecipeDialog } = itemDialog('viewRecipeModal', Recipes)
