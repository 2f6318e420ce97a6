import './paper.css'
import { nextTick, onScopeDispose, render, type VNode } from 'vue'
import { onLogout } from '@/client/platform/accounts/accounts'
import { ownTrainer } from '@/client/platform/accounts/people'
import { call } from '@/client/platform/connection/calls'
import { alertMessage, confirm } from '@/client/platform/dialogs/alerts'
import { busy } from '@/client/platform/dialogs/busy'
import { brandTrainer } from '@/imports/startup/client/helpers/template/logos'
import { whyUnmailed } from '../people/unmailed'
import { attempt } from '../screen/attempt'

/** A document to print or to mail. It is rendered only when it is needed, outside of any screen. */
export interface Sheet {
  /** The id of its element while it is printed. */
  id: string
  /** The subject of the mail, and the name that a browser proposes for the PDF. */
  title: string
  /** A `SheetFrame` around tables with inline styles. */
  content: VNode
  /** Resolves once the records of its pictures are loaded. The sheet waits for that only a short while. */
  ready?: Promise<unknown>
}

interface Mailing {
  clientId: string
  /** The text of the question before the sheet is mailed. */
  text: string
  title?: string
  /** The message once the sheet was mailed. */
  sent: string
  /** The trainer's permission that a client needs to request the mail, by default that for workouts. */
  kind?: 'workout' | 'nutriPlan'
}

/** Returns the trainer on a sheet: the signed-in one, or the signed-in client's. */
export const sheetTrainer = () => ownTrainer.value ?? brandTrainer()

/** Removes the sheet that is laid out for printing, if there is one. Not every browser reports the end of a print. */
let removeSheet: (() => void) | undefined
// The next person at this device must not print the sheet.
onLogout(() => removeSheet?.())

export async function printSheet(sheet: Sheet): Promise<void> {
  await busy(inTime(sheet.ready))
  const paper = layOut(sheet)
  await busy(inTime(Promise.allSettled([...paper.querySelectorAll('img')].map((picture) => picture.decode()))))
  await nextTick()
  print()
}

/** Lets the browser's own print command print this sheet while the screen is shown, if `sheetOf` returns one. */
export function usePrintedSheet(sheetOf: () => Sheet | undefined): void {
  function prepare(): void {
    const sheet = removeSheet ? undefined : sheetOf()
    if (sheet) layOut(sheet)
  }
  addEventListener('beforeprint', prepare)
  onScopeDispose(() => removeEventListener('beforeprint', prepare))
}

function layOut(sheet: Sheet): HTMLElement {
  removeSheet?.()
  const paper = Object.assign(document.createElement('div'), { id: sheet.id, className: 'sheet' })
  render(sheet.content, document.body.appendChild(paper))
  const { title } = document
  document.title = sheet.title

  function end(): void {
    removeEventListener('afterprint', end)
    removeSheet = undefined
    if (document.title === sheet.title) document.title = title
    render(null, paper)
    paper.remove()
  }
  // Removes the sheet after printing. On phones `print` returns before the page has been read.
  addEventListener('afterprint', removeSheet = end)
  return paper
}

/** Asks for confirmation, and mails the sheet to the client. Returns whether it was sent. */
export async function mailSheet(sheet: Sheet, mailing: Mailing): Promise<boolean> {
  const { clientId, title = 'Imprimir Rutina', text, sent, kind } = mailing
  const hindrance = whyUnmailed(clientId)
  if (hindrance) return alertMessage({ text: hindrance, icon: 'info' }).then(() => false)
  if (!await confirm({ icon: 'info', title, text, confirmText: 'Continuar' })) return false
  const sending = inTime(sheet.ready)
    .then(() => call('sendPrint', clientId, sheetTrainer()?._id, markupOf(sheet), sheet.title, kind))
  return attempt(busy(sending), { title: 'Enviado!', text: sent })
}

function markupOf({ content }: Sheet): string {
  const paper = document.createElement('div')
  render(content, paper)
  const markup = paper.innerHTML
  render(null, paper)
  return markup
}

/** Waits for four seconds at most: a picture that does not load must not hold up a sheet. */
const inTime = (awaited: Promise<unknown> | undefined) =>
  Promise.race([awaited, new Promise((resolve) => setTimeout(resolve, 4000))])
