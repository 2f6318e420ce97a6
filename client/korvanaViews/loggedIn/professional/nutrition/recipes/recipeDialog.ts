import { ref } from 'vue'
import { openDialog } from '@/client/platform/dialogs/dialogs'

/** What the dialog shows: "new", or a recipe of the cache. */
export const recipeId = ref('')

export function openRecipe(id = 'new'): Promise<void> {
  recipeId.value = id
  return openDialog('viewRecipeModal')
}
