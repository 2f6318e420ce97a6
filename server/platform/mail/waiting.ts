import { setTimeout as pause } from 'node:timers/promises'
import { Refusal } from '@/both/platform/caller'
import { before, missing, type Selector } from '@/both/platform/selector'
import { type Instant, now } from '@/collections/types'
import type { Area } from '../area'
import type { WaitingMail } from '../database/documents/types'
import { DatabaseLost } from '../database/engines/database'
import { newId } from '../database/store'
import type { Job } from '../jobs'
import { ofPerson } from '../limits/concurrency'
import { atWork, resumeAfter } from '../limits/work'
import { retryAfterOutage } from '../retryAfterOutage'
import { KeyedSemaphore } from '../semaphore'
import type { Services } from '../services'
import { sweepMails } from './files'
import type { Mail } from './mail'
import type { Failure } from './mailer'

/**
 * Mails that nobody waits for are stored before they are sent, so that no restart or outage loses them. A job sends
 * what is left each minute. Mails that somebody waits for are sent at once, and an error is reported at once.
 */

const minute = 60_000
/** Milliseconds for which a process reserves a mail. Sending takes less, or another process would send it too. */
const longestSending = 15 * minute
const givenUpAfter = 3 * 24 * 60 * minute

type Sending = Pick<Services, 'db' | 'mail' | 'closing'>

/** True if the mail server has refused this mail. Other errors are those of the server or the connection. */
const isAboutMail = ({ code }: Failure) => code === 'EENVELOPE' || code === 'EMESSAGE'
/** True if a retry is useless. An error without a code is our own: the mail has never reached a mail server. */
const isPermanent = (error: Failure) => !error.code || (isAboutMail(error) && (error.responseCode ?? 500) >= 500)

const connections = new KeyedSemaphore(ofPerson.mails)
const inTurn = <R>(work: () => Promise<R>) => connections.run(String(atWork().requester?.name), work)

export async function sendAwaited({ mail }: Pick<Sending, 'mail'>, letter: Mail): Promise<void> {
  // A temporary refusal is often over a moment later, as when the server takes one connection at a time.
  const send = (tries = 1): Promise<void> => inTurn(() => mail.send(letter)).catch(async (error: Failure) => {
    if (!error.responseCode || error.responseCode >= 500 || tries === 5) throw error
    await resumeAfter(() => pause(500 * tries))
    return send(tries + 1)
  })
  await send().catch((error: Failure) => {
    if (error instanceof Refusal || error instanceof DatabaseLost) throw error
    tell(letter, 'no ha salido', error)
    // The mail may have arrived. An error here would roll back the call, and the link in the mail would not work.
    if (error.isUnanswered) return
    const isDeclined = isAboutMail(error) && isPermanent(error)
    const advice = isDeclined ? 'Comprueba la dirección.' : 'Inténtalo de nuevo en unos minutos.'
    throw new Refusal(`El correo no ha salido. ${advice}`)
  })
}

/** Stores a mail to be sent. Repeats only this after an outage, so that work with many mails does not begin again. */
export function keepMail(services: Sending, letter: Mail): Promise<void> {
  // The same id in each try: the database may have stored it already, and only the answer was lost.
  const waiting = { _id: newId(), letter, createdAt: now(), dueAt: now() }
  return retryAfterOutage(services, () => services.db.mails.insertMissing([waiting]))
}

const isTooOld = (writtenAt: Instant) => Date.now() - Date.parse(writtenAt) > givenUpAfter

const sendWaitingMails: Job = {
  at: '* * * * *',
  async run(services) {
    const { db, mail } = services
    // The oldest first, so that an invitation comes before the news that its session is cancelled. Fixed mails come
    // before all others, since people need them to sign in.
    const oldest = (which: Selector<WaitingMail>) => db.mails.sorted(
      { dueAt: before(now()), ...which }, 'createdAt', 1000, ['createdAt', 'letter.to', 'letter.isFixed'],
    )
    const due = [...await oldest({ 'letter.isFixed': true }), ...await oldest({})]
    let isServerThere = due.length > 0 && await mail.isServerThere()
    for (const { createdAt, letter } of due) {
      // The server is away. All mails stay due, and are sent once it is back.
      if (!isServerThere && !isTooOld(createdAt)) continue
      // After a failure, finds out whether the server is away, or has a problem with this mail only.
      if (!await sendKept(services, letter)) isServerThere &&= await mail.isServerThere()
    }
  },
}

/**
 * Sends the stored mails to an address, the oldest first: of two dates for a session, people believe the one that
 * arrives last. Returns false if the mail server may be away.
 */
export async function sendKept(services: Sending, { to, isFixed }: Pick<Mail, 'to' | 'isFixed'>): Promise<boolean> {
  const { db, closing } = services
  for (;;) {
    // Mails that are due soon block newer ones: another process is sending them, perhaps with a clock that differs, or
    // they have just failed. Mails that have failed for long are due later, and block nothing.
    const soon = before(inFuture(longestSending + minute))
    const waiting = { 'letter.to': to, 'letter.isFixed': isFixed ?? missing, 'dueAt': soon }
    const [next] = await db.mails.sorted(waiting, 'createdAt', 1, ['dueAt'])
    if (!next || next.dueAt > now() || closing.aborted) return true
    if (!await inTurn(() => sendNow(services, next._id))) return false
  }
}

async function sendNow(services: Sending, _id: string): Promise<boolean> {
  const { db, mail, closing } = services
  const waiting = !closing.aborted && await claim(services, _id)
  if (!waiting) return true
  const { letter, createdAt, isUnanswered } = waiting
  try {
    // The text may say "today", which is right for the date of writing.
    await mail.send({ ...letter, id: _id, date: new Date(createdAt) })
  } catch (thrown) {
    const error = thrown as Failure
    if (error instanceof DatabaseLost) throw error
    // An unconfirmed mail is sent once more, since the server or a restart may have interrupted it. Never a third time.
    const isSecond = error.isUnanswered && isUnanswered
    if (!isSecond && !isTooOld(createdAt) && !isPermanent(error)) {
      const isFirst = isUnanswered === undefined
      if (isFirst && !closing.aborted) tell(letter, 'espera al servidor de correo', error)
      await db.mails.update(_id, (stored) => {
        stored.dueAt = inFuture(Math.max(minute, (Date.now() - Date.parse(createdAt)) / 10))
        stored.isUnanswered = !!(isUnanswered || error.isUnanswered)
      })
      return isAboutMail(error)
    }
    tell(letter, 'no se ha podido entregar', error)
  }
  // The mail is done. Without this retry, an outage of the database would have it sent again.
  await retryAfterOutage(services, () => db.mails.remove(_id))
  return true
}

/** Reserves a mail, so that only one process sends it. */
async function claim({ db }: Sending, id: string) {
  let isDue = false
  const waiting = await db.mails.update(id, (stored) => {
    isDue = stored.dueAt <= now()
    if (isDue) stored.dueAt = inFuture(longestSending)
  })
  return isDue ? waiting : undefined
}

const inFuture = (time: number) => new Date(Date.now() + time).toISOString()

function tell({ to, subject }: Mail, what: string, error: Failure): void {
  const reason = error instanceof Refusal ? error.reason : error.message
  const outcome = error.isUnanswered ? 'ha salido, pero el servidor de correo no lo ha confirmado' : what
  console.error(`El correo «${subject}» para ${to} ${outcome}: ${reason.replaceAll(/\s+/g, ' ')}`)
}

export const mails = {
  indexes: { mails: { fields: ['letter.to'] } },
  jobs: { sendWaitingMails, sweepMails },
} satisfies Area
