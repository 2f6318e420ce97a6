import { setTimeout as pause } from 'node:timers/promises'
import { expectNoTransaction, watched } from './database/openTransaction'
import { isConflict, isDeadlock, Session } from './database/session'
import { storeWithin } from './database/store'
import type { Usage } from './limits/usage'
import { atWork, tryResume } from './limits/work'
import { keepMail, sendAwaited, sendKept } from './mail/waiting'
import { report } from './report'
import { retryAfterOutage } from './retryAfterOutage'
import type { Services } from './services'

type Step = () => unknown

/** The services inside an atomic transaction, which begins with the first write through `db`. */
export interface TransactionContext extends Services {
  /**
   * Takes an advisory lock on `name` for all processes, until the commit. Needed before reading where a rule spans
   * several documents: otherwise two concurrent calls could both pass the check.
   */
  lock(name: string): Promise<void>
  /**
   * Commits early, before slow work such as a hash, a mail or an outside service. What was committed is never retried.
   * `undo` runs if the work fails later.
   */
  commit(options?: { undo?: Step }): Promise<void>
  /** Runs `work` in its own transaction after the last commit and before the answer. Its failure is only logged. */
  afterCommit(work: Step): void
  /** Runs `work` in the background after the answer, as for mails. Each of its writes is a transaction of its own. */
  afterAnswer(work: Step): void
  /** Copied with the context, so that a nested `transaction` joins the open one. */
  readonly unit: UnitOfWork
}

/**
 * Runs `work` as an atomic transaction, and retries it after a deadlock or a conflict. Nested in another transaction it
 * joins that one, or after an early `commit` it is a separate step, which is retried alone.
 */
export function transaction<R>(
  services: Services | TransactionContext, work: (context: TransactionContext) => Promise<R> | R,
): Promise<R> {
  if (!('unit' in services)) return new UnitOfWork(services).run(work)
  const { unit } = services
  return unit.isOver ? new UnitOfWork(unit.services).run(work) : unit.part(() => work(services))
}

/** Runs in the same transaction before each commit. `result` is given only at the last one. */
type CommitHook<R> = (session: Session, result?: { value: R }) => Promise<void>

const mostTries = 6

/** Called after a failure: true if the last commit took effect all the same, and only its answer was lost. */
type HasCommitted = () => Promise<boolean>

/** Work that waits for a commit. */
interface Queues {
  pushes: Step[]
  followUps: Step[]
  background: Step[]
}
const emptyQueues = (): Queues => ({ pushes: [], followUps: [], background: [] })

export class UnitOfWork {
  private readonly session: Session
  /** The work that thread time is counted to (`limits/work.ts`): restored after each wait by `tryResume`. */
  private readonly work = atWork()
  private readonly context: TransactionContext
  /** The queues of the current step. */
  private uncommitted = emptyQueues()
  /** The queues of a step whose commit has failed. They still run if `HasCommitted` says that it took effect. */
  private doubtful = emptyQueues()
  /** The queues of committed steps, which run at the end. */
  private readonly committed = emptyQueues()
  private readonly undoSteps: Step[] = []
  /** True once the current step has done what no rollback undoes: a commit or a mail. */
  private cannotRetry = false
  private tries = 0
  private asksOutside = false
  isOver = false
  /** Mails go one after the other. Once the mail server fails, the rest is left to the job `sendWaitingMails`. */
  private letters: Promise<boolean | undefined> = Promise.resolve(true)
  private commitHook?: (session: Session) => Promise<void>

  constructor(readonly services: Services, private readonly usage?: Usage) {
    const { db, database, changes, mail, push } = services
    // Optimistic locking is for the first try only. After a conflict, `update` locks each document as it reads it.
    const isRepeatable = () => !!usage && !this.asksOutside && !this.isOver && !this.cannotRetry && this.tries === 1
    const session = (this.session = new Session(database, changes, isRepeatable))
    const later = (kind: keyof Queues) => (work: Step) => {
      if (this.isOver) services.background.add(logged(() => retryAfterOutage(services, work)))
      else this.uncommitted[kind].push(work)
    }
    const own: Omit<TransactionContext, keyof Services> & Pick<Services, 'db' | 'database' | 'mail' | 'push'> = {
      unit: this,
      db: storeWithin(db, () => this.resumed()),
      database: { ...database, query: (sql, values) => (this.resumed() ?? database).query(sql, values) },
      mail: {
        isServerThere: mail.isServerThere,
        send: async (letter) => {
          expectNoTransaction('mail')
          usage?.mail()
          this.cannotRetry = true
          // Mails with attachments are not stored to be sent later: pictures would fill the database.
          if (!this.isOver || letter.attachments) return sendAwaited(services, letter)
          await keepMail(services, letter)
          const send = () => retryAfterOutage(services, () => sendKept(services, letter))
          this.letters = this.letters.then((canGo) => canGo && logged(send))
          services.background.add(this.letters)
        },
      },
      push: { send: (...notice) => later('pushes')(() => push.send(...notice)) },
      lock: async (name) => {
        if (this.isOver) throw new Error('A lock needs a transaction')
        await session.lock(name)
      },
      commit: async ({ undo } = {}) => {
        await this.commit()
        if (undo) this.undoSteps.unshift(undo)
      },
      afterCommit: later('followUps'),
      afterAnswer: later('background'),
    }
    // Not a spread, which is several times slower when it adds fields: every call runs this.
    this.context = Object.assign({}, services, own)
  }

  async run<R>(
    work: (context: TransactionContext) => Promise<R> | R, commitHook?: CommitHook<R>, hasCommitted?: HasCommitted,
  ): Promise<R> {
    try {
      const value = await this.step(async () => {
        this.commitHook = commitHook
        const value = await work(this.context)
        this.commitHook = commitHook && ((session) => commitHook(session, { value }))
        return value
      })
      await this.end(false)
      return value
    } catch (error) {
      const end = async () => {
        const hasFailed = !(await hasCommitted?.())
        if (!hasFailed) this.release(this.doubtful)
        await this.end(hasFailed)
      }
      // `hasCommitted` fails while the database is away. Nothing may be undone before it has answered.
      await end().catch(() => this.services.background.add(logged(() => retryAfterOutage(this.services, end))))
      throw error
    }
  }

  /** Counts a request to an outside service. From then on documents are locked: a conflict would repeat the request. */
  ask(service: string): void {
    this.usage?.ask(service)
    this.asksOutside = true
  }

  async part<R>(work: () => Promise<R> | R): Promise<R> {
    if (this.session.isOpen || !this.cannotRetry) return work()
    await this.commit()
    try {
      return await this.step(work)
    } finally {
      this.cannotRetry = true
      await this.session.resume()
    }
  }

  private async step<R>(work: () => Promise<R> | R): Promise<R> {
    const { session } = this
    this.cannotRetry = false
    for (let tries = 1; ; tries++) {
      this.tries = tries
      if (session.hasFailed) await session.resume()
      try {
        const value = await watched(session, work)
        await this.commit()
        return value
      } catch (error) {
        await session.rollback()
        this.doubtful = this.uncommitted
        this.uncommitted = emptyQueues()
        if (this.cannotRetry || tries === mostTries || !(isDeadlock(error) || isConflict(error))) throw error
        if (isDeadlock(error)) await pause(Math.random() * 20 * tries)
      }
    }
  }

  /** Marks the thread as working for this again. There is no session once the work is over. */
  private resumed(): Session | undefined {
    tryResume(this.work)
    return this.isOver ? undefined : this.session
  }

  private async commit(): Promise<void> {
    const { session } = this
    tryResume(this.work)
    // Even if its writes changed nothing, the call is recorded: repeated later, it would undo newer changes.
    if (session.isOpen) {
      await this.commitHook?.(session)
      this.usage?.write(session)
    }
    if (!session.isAtRest) await session.commit()
    this.cannotRetry = true
    const awaiting = this.uncommitted
    this.uncommitted = emptyQueues()
    this.release(awaiting)
  }

  private release({ pushes, followUps, background }: Queues): void {
    for (const push of pushes) push()
    this.committed.followUps.push(...followUps)
    this.committed.background.push(...background)
  }

  /** Runs the follow-ups, or first the undo steps if the work has failed. Logs their errors, and never throws them. */
  private async end(hasFailed: boolean): Promise<void> {
    this.commitHook = undefined
    const { followUps, background } = this.committed
    if (hasFailed) followUps.unshift(...this.undoSteps)
    // A follow-up may add others to the array while this runs.
    for (const followUp of followUps) await logged(() => this.step(followUp))
    // Parts of failed work may still be running. While `isOver` is false, they cannot write outside the session.
    this.isOver = !hasFailed || background.length > 0
    for (const each of background) this.services.background.add(logged(() => retryAfterOutage(this.services, each)))
  }
}

async function logged<R>(work: () => R): Promise<Awaited<R> | undefined> {
  try {
    return await work()
  } catch (error) {
    report('Después de guardar', error)
  }
}
