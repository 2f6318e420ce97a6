import { type InjectionKey, onScopeDispose } from 'vue'
import type { Router } from 'vue-router'
import { userId } from '../accounts/accounts'
import { confirm } from '../dialogs/alerts'
import { toast } from '../dialogs/toasts'
import { draftsOf, draftsReady, dropDraft } from './kept'

/** What somebody has begun and not saved, wherever it stands: every way out asks the same question about it. */
export interface Unsaved {
  /** As the question names it: "este plan". */
  what: string
  isChanged(): boolean
  /** The record that it changes was deleted elsewhere: saving makes it anew. */
  isGone?(): boolean
  discard(): void
}

interface Place {
  works: Set<Unsaved>
  /** Brings the dialog back on screen: some keep what is typed when they are closed. */
  open?(): unknown
  /** As the person does it, with the question that this asks. */
  close(): unknown
}

/** All of the page, each with its dialog or its editor's screen. Leaving a screen or signing out asks about these. */
const everywhere = new Map<Unsaved, Place | undefined>()

/**
 * Provided by each dialog, whose cross, Escape, Back and "Cancelar" ask only about what stands in it, and by the screen
 * of an editor.
 */
export const unsavedHere: InjectionKey<Place> = Symbol('unsaved')

export function watchOver(work: Unsaved, here?: Place): void {
  everywhere.set(work, here)
  here?.works.add(work)
  onScopeDispose(() => {
    everywhere.delete(work)
    here?.works.delete(work)
  })
}

/** For the form of a draft that was begun outside the form's dialog. */
export function standsIn(work: Unsaved, place: Place): void {
  if (everywhere.has(work)) everywhere.set(work, place)
}

const mayDiscard = (works: string[], consequence = 'no se ha guardado', news = '') =>
  confirm({
    title: '¿Descartar los cambios?',
    text: `${news}Lo que has cambiado en ${[...new Set(works)].join(' y en ')} ${consequence}.`,
    cancelText: 'Seguir editando',
    confirmText: 'Descartar',
    danger: true,
  })

const gone = (what: string) => `Se ha eliminado ${what} en otro dispositivo.`
export const goneNews = (what: string): string => `${gone(what)} Al guardar se creará de nuevo.`

/** Its record was deleted elsewhere, so its editor closes. Who has changed something reads so when he is asked. */
export function endGone(work: Unsaved): void {
  if (!work.isChanged()) toast(gone(work.what))
  void everywhere.get(work)?.close()
}

/** Nothing is asked where nothing was changed. */
export async function mayLeave(works: Iterable<Unsaved> = everywhere.keys()): Promise<boolean> {
  const changed = [...works].filter((work) => work.isChanged())
  if (!changed.length) return true
  const gone = changed.find((work) => work.isGone?.())
  const isDiscarded = await mayDiscard(changed.map(({ what }) => what), undefined, gone && `${goneNews(gone.what)}\n\n`)
  if (isDiscarded) for (const work of changed) work.discard()
  else leadBackTo(changed)
  return isDiscarded
}

function leadBackTo(works: Iterable<Unsaved>): void {
  const changed = [...works].find((work) => work.isChanged())
  if (changed) everywhere.get(changed)?.open?.()
}

/** Before a sign-out, which takes what stands in other tabs too. */
export async function mayForgetDrafts(accountId: string): Promise<boolean> {
  await draftsReady
  const works = draftsOf(accountId).flatMap(([, { what }]) => what ?? [])
  const isSure = !works.length || await mayDiscard(works, 'no se ha guardado, y se perderá al cerrar sesión')
  if (!isSure) leadBackTo(everywhere.keys())
  return isSure
}

export function forgetDrafts(accountId: string): void {
  for (const work of everywhere.keys()) if (work.isChanged()) work.discard()
  for (const [key] of draftsOf(accountId)) dropDraft(key)
}

/** Of somebody who was deleted nothing stays here. */
export function forgetDraftsAbout(personId: string): void {
  for (const [key, { value }] of draftsOf(userId.value ?? '')) {
    if (key.includes(personId) || JSON.stringify(value)?.includes(personId)) dropDraft(key)
  }
}

/** A link, a menu or Back. Whoever's login has ended is not held: what was begun waits for the next sign-in. */
export const tieUnsavedTo = (router: Router): void =>
  void router.beforeEach((to, from) => to.path === from.path || !userId.value || mayLeave())
