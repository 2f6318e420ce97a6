import { type InjectionKey, onScopeDispose } from 'vue'
import type { Router } from 'vue-router'
import { userId } from '../accounts/accounts'
import { confirm } from '../dialogs/alerts'
import { toast } from '../dialogs/toasts'
import { draftsOf, draftsReady, dropDraft } from './kept'

/** Unsaved changes in a form or an editor. Every way of leaving it asks the same question. */
export interface Unsaved {
  /** The name in that question, such as "este plan". */
  what: string
  isChanged(): boolean
  /** True if the record was deleted elsewhere. Saving then creates it again. */
  isGone?(): boolean
  discard(): void
}

interface Place {
  works: Set<Unsaved>
  /** Opens the dialog again. Some keep their content when they are closed. */
  open?(): unknown
  /** Closes the dialog or the editor as its buttons do, with the question about unsaved changes. */
  close(): unknown
}

/** All unsaved changes of the page, each with its dialog or editor. Leaving a screen and signing out ask about them. */
const allUnsaved = new Map<Unsaved, Place | undefined>()

/** The dialog or editor around a form. Closing it (by its cross, Escape or Back) asks only about the forms inside. */
export const unsavedHere: InjectionKey<Place> = Symbol('unsaved')

export function watchOver(work: Unsaved, here?: Place): void {
  allUnsaved.set(work, here)
  here?.works.add(work)
  onScopeDispose(() => {
    allUnsaved.delete(work)
    here?.works.delete(work)
  })
}

/** Assigns a draft to the dialog that shows its form, if the draft was created outside of it. */
export function standsIn(work: Unsaved, place: Place): void {
  if (allUnsaved.has(work)) allUnsaved.set(work, place)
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

/** Closes the editor of a record that was deleted elsewhere. If there are unsaved changes, the question says why. */
export function endGone(work: Unsaved): void {
  if (!work.isChanged()) toast(gone(work.what))
  void allUnsaved.get(work)?.close()
}

/** Asks whether to discard unsaved changes, if there are any, and discards them. */
export async function mayLeave(works: Iterable<Unsaved> = allUnsaved.keys()): Promise<boolean> {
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
  if (changed) allUnsaved.get(changed)?.open?.()
}

/** Asks before a sign-out, which deletes the drafts of other tabs too. */
export async function mayForgetDrafts(accountId: string): Promise<boolean> {
  await draftsReady
  const works = draftsOf(accountId).flatMap(([, { what }]) => what ?? [])
  const isSure = !works.length || await mayDiscard(works, 'no se ha guardado, y se perderá al cerrar sesión')
  if (!isSure) leadBackTo(allUnsaved.keys())
  return isSure
}

export function forgetDrafts(accountId: string): void {
  for (const work of allUnsaved.keys()) if (work.isChanged()) work.discard()
  for (const [key] of draftsOf(accountId)) dropDraft(key)
}

/** Deletes all drafts that mention a person who was deleted. */
export function forgetDraftsAbout(personId: string): void {
  for (const [key, { value }] of draftsOf(userId.value ?? '')) {
    if (key.includes(personId) || JSON.stringify(value)?.includes(personId)) dropDraft(key)
  }
}

/** Asks before each navigation (a link, a menu or Back), but not once a login has ended: drafts wait for the next. */
export const tieUnsavedTo = (router: Router): void =>
  void router.beforeEach((to, from) => to.path === from.path || !userId.value || mayLeave())
