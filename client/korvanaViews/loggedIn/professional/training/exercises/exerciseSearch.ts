import { computed, type Ref } from 'vue'
import { catalogueTags } from '@/both/training/tags'
import { foundInLibrary, type Search } from '@/client/korvanaViews/common/library/search'
import { ownTrainer } from '@/client/platform/accounts/people'
import { Exercises } from '@/client/platform/collections'
import { subscribe } from '@/client/platform/connection/subscriptions'

export const exerciseTags = computed<readonly string[]>(() => ownTrainer.value?.exerciseTags ?? catalogueTags)

/** Returns the exercises that match a search. It subscribes to them until the component is unmounted. */
export function useExercises(search: Readonly<Ref<Search>>) {
  subscribe('allExercisesImages')
  const { ready } = subscribe('allExercises', () => {
    const { limit, keyword, withCatalogue, tags, combination } = search.value
    return [limit, keyword, withCatalogue, tags, combination]
  })
  return { ready, found: computed(() => foundInLibrary(search.value, Exercises.find())) }
}
