import { computed, provide, type Ref, shallowRef, watch } from 'vue'
import { useRoute, useRouter } from 'vue-router'
import { ownTrainer } from '@/client/platform/accounts/people'
import { type Unsaved, unsavedHere } from '@/client/platform/drafts/unsaved'
import { linkTo, type RouteName } from '@/imports/startup/client/routes'
import { openAfterSaving } from '../screen/back'

interface Editor<Item> {
  /** The parameter of the route that holds the item's id, or "new". */
  param: string
  /** Subscribes to the item, and returns whether it is loaded. A new item has no id. */
  fetch(id: Readonly<Ref<string | undefined>>): Readonly<Ref<boolean>>
  find(id: string): Item | undefined
  /** The route of the list, which replaces the address of a missing item. */
  list: RouteName
}

/** Returns the item that an editor's address names, as it was when it arrived. It is read once for each address. */
export function useOpenedItem<Item>({ param, fetch, find, list }: Editor<Item>) {
  const route = useRoute()
  const router = useRouter()
  const ownRoute = route.name
  provide(unsavedHere, { works: new Set<Unsaved>(), close: () => openAfterSaving(linkTo(list)) })

  const wanted = computed(() => (route.name === ownRoute ? String(route.params[param]) : undefined))
  const ready = fetch(computed(() => (wanted.value === 'new' ? undefined : wanted.value)))
  const opened = shallowRef<{ id: string; stored?: Item }>()

  // Waits for the trainer's own record too, which decides whether the item may be changed.
  watch([wanted, ready, ownTrainer], ([id, isReady, trainer]) => {
    if (!id || !trainer || id === opened.value?.id || (id !== 'new' && !isReady)) return
    const stored = find(id)
    if (id === 'new' || stored) opened.value = { id, stored }
    else void router.replace(linkTo(list))
  }, { immediate: true })

  return opened
}
