import { Refusal } from '@/both/platform/caller'
import { before, type Selector } from '@/both/platform/selector'
import { type Instant, now } from '@/collections/types'
import type { Area } from '../area'
import { DatabaseLost } from '../database/database'
import type { WaitingMail } from '../database/documents'
import { newId } from '../database/store'
import type { Job } from '../jobs'
import type { Services } from '../services'
import { sweepMails } from './files'
import type { Failure, Mail } from './mailer'

/**
 * A mail that nobody waits for is kept while the mail server is away, and sent by the job of a later minute. Whoever
 * waits for one hears at once that it has not gone.
 */

const minute = 60_000
/** Longer than a letter takes to go, or another process would send it too. */
const shortestPause = 2 * minute
const givenUpAfter = 3 * 24 * 60 * minute

type Sending = Pick<Services, 'db' | 'mail' | 'closing'>

const isOfLetter = ({ code }: Failure) => code === 'EENVELOPE' || code === 'EMESSAGE'
/** What has no code was never on its way: that is our own fault, and no mail server's. */
const isForGood = (error: Failure) => !error.code || (isOfLetter(error) && (error.responseCode ?? 500) >= 500)

export async function sendOrKeep({ db, mail, closing }: Sending, letter: Mail): Promise<void> {
  const _id = newId()
  const keep = (dueAt: Instant, isUnanswered?: boolean) =>
    db.mails.insert({ _id, letter, createdAt: now(), dueAt, isUnanswered })
  // Of two dates for a session people believe the last that comes. What has failed for long holds up nothing.
  const older = await db.mails.findOne({ 'letter.to': letter.to, 'dueAt': before(inFuture(shortestPause)) }, ['dueAt'])
  if (older && !letter.attachments) return void await keep(older.dueAt)
  await mail.send({ ...letter, id: _id }).catch(async (error: Failure) => {
    if (error instanceof DatabaseLost) throw error
    // Pictures would fill the database: only letters that somebody waits for have them.
    if (isForGood(error) || letter.attachments) return tell(letter, 'no se ha podido entregar', error)
    await keep(inFuture(minute), error.isUnanswered)
    if (!closing.aborted) tell(letter, 'espera al servidor de correo', error)
  })
}

export async function sendAwaited({ mail }: Pick<Sending, 'mail'>, letter: Mail): Promise<void> {
  await mail.send(letter).catch((error: Failure) => {
    if (error instanceof Refusal || error instanceof DatabaseLost) throw error
    tell(letter, 'no ha salido', error)
    // The reader may have it, and then its link has to work.
    if (error.isUnanswered) return
    const isDeclined = isOfLetter(error) && isForGood(error)
    const advice = isDeclined ? 'Comprueba la dirección.' : 'Inténtalo de nuevo en unos minutos.'
    throw new Refusal(`El correo no ha salido. ${advice}`)
  })
}

const isTooOld = (writtenAt: Instant) => Date.now() - Date.parse(writtenAt) > givenUpAfter

const sendWaitingMails: Job = {
  at: '* * * * *',
  async run(services) {
    const { db, mail, closing } = services
    // An invitation goes before the news that its session is cancelled, and before all what lets people in.
    const oldest = (which: Selector<WaitingMail>) =>
      db.mails.sorted({ dueAt: before(now()), ...which }, 'createdAt', 1000, ['createdAt'])
    const due = [...await oldest({ 'letter.isFixed': true }), ...await oldest({})]
    const isServerThere = due.length > 0 && await mail.isServerThere()
    for (const { _id, createdAt: writtenAt } of due) {
      // That is no letter's fault: all stay due, and go as soon as the server is back.
      if (!isServerThere && !isTooOld(writtenAt)) continue
      const waiting = !closing.aborted && await claim(services, _id)
      if (!waiting) continue
      const { letter, createdAt, isUnanswered } = waiting
      try {
        // What it says of today is true of the day whose date it bears.
        await mail.send({ ...letter, id: _id, date: new Date(createdAt) })
      } catch (thrown) {
        const error = thrown as Failure
        if (error instanceof DatabaseLost) throw error
        // Nobody gets more than two copies, nor none because the mail server, or a restart, broke off the first.
        const isSecond = error.isUnanswered && isUnanswered
        if (error.isUnanswered) await db.mails.update(_id, (stored) => void (stored.isUnanswered = true))
        const isOver = isSecond || isTooOld(createdAt) || error instanceof Refusal || isForGood(error)
        if (isOver) tell(letter, 'no se ha podido entregar', error)
        // Whoever is away for one letter is away for all, unless it is that letter which he cannot bear.
        else if (!isOfLetter(error) && !await mail.isServerThere()) return
        else continue
      }
      await db.mails.remove(_id)
    }
  },
}

/** Of all who come for it, one tries now. The next try comes after a tenth of the time that the mail has waited. */
async function claim({ db }: Sending, id: string) {
  let isDue = false
  const waiting = await db.mails.update(id, (stored) => {
    isDue = stored.dueAt <= now()
    if (isDue) stored.dueAt = inFuture(Math.max(shortestPause, (Date.now() - Date.parse(stored.createdAt)) / 10))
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
  indexes: { mails: {} },
  jobs: { sendWaitingMails, sweepMails },
} satisfies Area
