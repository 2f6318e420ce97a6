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

/** What leaves the app, on paper or in a mail. It is drawn when it is asked for: no screen has to hold it. */
export interface Sheet {
  /** Of its element while it is printed. */
  id: string
  /** The subject of the mail, and the name that a browser proposes for the PDF. */
  title: string
  /** A `SheetFrame` around tables with inline styles. */
  content: VNode
  /** What it waits for, a short while: the records of its pictures. */
  ready?: Promise<unknown>
}

interface Mailing {
  clientId: string
  /** What the question says under its title. */
  text: string
  title?: string
  /** Said once it has gone. */
  sent: string
  /** The trainer's permission that a client needs to ask for it; that for workouts unless given. */
  kind?: 'workout' | 'nutriPlan'
}

/** For whom a sheet is made: the signed-in trainer, or the signed-in client's. */
export const sheetTrainer = () => ownTrainer.value ?? brandTrainer()

/** While a sheet is laid out: takes it away. Not every browser tells of the end of a print. */
let endPrint: (() => void) | undefined
// The next person at this device must not print it.
onLogout(() => endPrint?.())

export async function printSheet(sheet: Sheet): Promise<void> {
  await busy(inTime(sheet.ready))
  const paper = layOut(sheet)
  await busy(inTime(Promise.allSettled([...paper.querySelectorAll('img')].map((picture) => picture.decode()))))
  await nextTick()
  print()
}

/** While the screen is there, the browser's own print command gives this sheet of it, if there is one. */
export function usePrintedSheet(sheetOf: () => Sheet | undefined): void {
  function prepare(): void {
    const sheet = endPrint ? undefined : sheetOf()
    if (sheet) layOut(sheet)
  }
  addEventListener('beforeprint', prepare)
  onScopeDispose(() => removeEventListener('beforeprint', prepare))
}

function layOut(sheet: Sheet): HTMLElement {
  endPrint?.()
  const paper = Object.assign(document.createElement('div'), { id: sheet.id, className: 'sheet' })
  render(sheet.content, document.body.appendChild(paper))
  const { title } = document
  document.title = sheet.title

  function end(): void {
    removeEventListener('afterprint', end)
    endPrint = undefined
    if (document.title === sheet.title) document.title = title
    render(null, paper)
    paper.remove()
  }
  // On phones `print` returns before the page has been read.
  addEventListener('afterprint', endPrint = end)
  return paper
}

/** Asks, and mails the sheet to the client. Tells whether it has gone. */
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

/** A picture that does not come holds no sheet back. */
const inTime = (awaited: Promise<unknown> | undefined) =>
  Promise.race([awaited, new Promise((resolve) => setTimeout(resolve, 4000))])
