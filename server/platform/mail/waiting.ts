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
import { atWork, carriedOn } from '../limits/work'
import { retryAfterOutage } from '../retryAfterOutage'
import { KeyedSemaphore } from '../semaphore'
import type { Services } from '../services'
import { sweepMails } from './files'
import type { Mail } from './mail'
import type { Failure } from './mailer'

/**
 * A mail that nobody waits for is stored before it goes: no restart and no outage loses it, and the job of a later
 * minute sends what is left. Whoever waits for one hears at once that it has not gone.
 */

const minute = 60_000
/** Longer than a letter takes to go, or another process would send it too. */
const longestSending = 15 * minute
const givenUpAfter = 3 * 24 * 60 * minute

type Sending = Pick<Services, 'db' | 'mail' | 'closing'>

const isOfLetter = ({ code }: Failure) => code === 'EENVELOPE' || code === 'EMESSAGE'
/** What has no code was never on its way: that is our own fault, and no mail server's. */
const isForGood = (error: Failure) => !error.code || (isOfLetter(error) && (error.responseCode ?? 500) >= 500)

const connections = new KeyedSemaphore(ofPerson.mails)
const inTurn = <R>(work: () => Promise<R>) => connections.run(String(atWork().requester?.name), work)

export async function sendAwaited({ mail }: Pick<Sending, 'mail'>, letter: Mail): Promise<void> {
  // Who is refused for now often is not a moment later, as where the server takes one connection at a time.
  const send = (tries = 1): Promise<void> => inTurn(() => mail.send(letter)).catch(async (error: Failure) => {
    if (!error.responseCode || error.responseCode >= 500 || tries === 5) throw error
    await carriedOn(() => pause(500 * tries))
    return send(tries + 1)
  })
  await send().catch((error: Failure) => {
    if (error instanceof Refusal || error instanceof DatabaseLost) throw error
    tell(letter, 'no ha salido', error)
    // The reader may have it, and then its link has to work.
    if (error.isUnanswered) return
    const isDeclined = isOfLetter(error) && isForGood(error)
    const advice = isDeclined ? 'Comprueba la dirección.' : 'Inténtalo de nuevo en unos minutos.'
    throw new Refusal(`El correo no ha salido. ${advice}`)
  })
}

/** Whoever has written many goes on after an outage of the database, and does not begin anew. */
export function keepMail(services: Sending, letter: Mail): Promise<void> {
  // The database may have it already, and only its answer was lost.
  const waiting = { _id: newId(), letter, createdAt: now(), dueAt: now() }
  return retryAfterOutage(services, () => services.db.mails.insertMissing([waiting]))
}

const isTooOld = (writtenAt: Instant) => Date.now() - Date.parse(writtenAt) > givenUpAfter

const sendWaitingMails: Job = {
  at: '* * * * *',
  async run(services) {
    const { db, mail } = services
    // An invitation goes before the news that its session is cancelled, and before all what lets people in.
    const oldest = (which: Selector<WaitingMail>) => db.mails.sorted(
      { dueAt: before(now()), ...which }, 'createdAt', 1000, ['createdAt', 'letter.to', 'letter.isFixed'],
    )
    const due = [...await oldest({ 'letter.isFixed': true }), ...await oldest({})]
    let isServerThere = due.length > 0 && await mail.isServerThere()
    for (const { createdAt, letter } of due) {
      // That is no letter's fault: all stay due, and go as soon as the server is back.
      if (!isServerThere && !isTooOld(createdAt)) continue
      // Whoever is away for one letter is away for all, unless it is that letter which he cannot bear.
      if (!await sendKept(services, letter)) isServerThere &&= await mail.isServerThere()
    }
  },
}

/**
 * Sends what is kept for somebody, the oldest first: of two dates for a session people believe the last that comes.
 * Tells whether the mail server can be asked for more.
 */
export async function sendKept(services: Sending, { to, isFixed }: Pick<Mail, 'to' | 'isFixed'>): Promise<boolean> {
  const { db, closing } = services
  for (;;) {
    // Another process may be at it, by a clock that is not quite ours, or it has just failed. What has failed for long
    // holds up nothing.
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
    // What it says of today is true of the day whose date it bears.
    await mail.send({ ...letter, id: _id, date: new Date(createdAt) })
  } catch (thrown) {
    const error = thrown as Failure
    if (error instanceof DatabaseLost) throw error
    // Nobody gets more than two copies, nor none because the mail server, or a restart, broke off the first.
    const isSecond = error.isUnanswered && isUnanswered
    if (!isSecond && !isTooOld(createdAt) && !isForGood(error)) {
      const isFirst = isUnanswered === undefined
      if (isFirst && !closing.aborted) tell(letter, 'espera al servidor de correo', error)
      await db.mails.update(_id, (stored) => {
        stored.dueAt = inFuture(Math.max(minute, (Date.now() - Date.parse(createdAt)) / 10))
        stored.isUnanswered = !!(isUnanswered || error.isUnanswered)
      })
      return isOfLetter(error)
    }
    tell(letter, 'no se ha podido entregar', error)
  }
  // It has gone: a database that is away must not have it sent again.
  await retryAfterOutage(services, () => db.mails.remove(_id))
  return true
}

/** Of all who come for it, one sends it now. */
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
