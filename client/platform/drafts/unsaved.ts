import { type InjectionKey, onScopeDispose } from 'vue'
import type { Router } from 'vue-router'
import { confirm } from '../dialogs/alerts'

/** What somebody has begun and not saved, wherever it stands: every way out asks the same question about it. */
export interface Unsaved {
  /** As the question names it: "este plan". */
  what: string
  isChanged(): boolean
  discard(): void
}

/** All of the page. Leaving a screen or signing out asks about these. */
const everywhere = new Set<Unsaved>()

/** Provided by each dialog, whose cross, Escape, Back and "Cancelar" ask only about what stands in it. */
export const unsavedHere: InjectionKey<Set<Unsaved>> = Symbol('unsaved')

export function watchOver(work: Unsaved, here?: Set<Unsaved>): void {
  const places = [everywhere, ...(here ? [here] : [])]
  for (const place of places) place.add(work)
  onScopeDispose(() => places.forEach((place) => place.delete(work)))
}

/** Nothing is asked where nothing was changed. */
export async function mayLeave(works: Iterable<Unsaved> = everywhere): Promise<boolean> {
  const changed = [...works].filter((work) => work.isChanged())
  if (!changed.length) return true
  const isDiscarded = await confirm({
    title: '¿Descartar los cambios?',
    text: `Lo que has cambiado en ${changed.map(({ what }) => what).join(' y en ')} no se ha guardado.`,
    cancelText: 'Seguir editando',
    confirmText: 'Descartar',
    danger: true,
  })
  if (isDiscarded) for (const work of changed) work.discard()
  return isDiscarded
}

/** A link, a menu or Back. */
export const tieUnsavedTo = (router: Router): void =>
  void router.beforeEach((to, from) => to.path === from.path || mayLeave())
