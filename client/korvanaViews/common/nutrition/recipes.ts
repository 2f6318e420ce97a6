import { computed, type Ref } from 'vue'
import { inOrder } from '@/both/platform/order'
import { Recipes } from '@/client/platform/collections'

export const noRecipePicture = '/img/no_video_recipe.jpg'

/** Returns the tags for the filter of a page. None is removed, so that a chosen tag outlasts a search that hides it. */
export const useRecipeTags = (): Readonly<Ref<string[]>> =>
  computed((before = []) =>
    [...new Set([...before, ...inOrder(Recipes.find(), 'name').flatMap(({ tags }) => tags ?? [])])])
