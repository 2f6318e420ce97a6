import { computed, type ComputedRef } from 'vue'

/**
 * What the form of an item follows: the same author may change it on another device meanwhile. Once the item is gone,
 * it is as it was last, or the fields would empty themselves.
 */
export const lastKnown = <Item>(item: () => Item | undefined): ComputedRef<Item | undefined> =>
  computed((known) => item() ?? known)
