import { setTimeout as pause } from 'node:timers/promises'
import { expectNoTransaction, watched } from './database/openTransaction'
import { isConflict, isDeadlock, Session } from './database/session'
import { storeWithin } from './database/store'
import type { Usage } from './limits/usage'
import { atWork, takes } from './limits/work'
import { keepMail, sendAwaited, sendKept } from './mail/waiting'
import { report } from './report'
import { retryAfterOutage } from './retryAfterOutage'
import type { Services } from './services'

type Step = () => unknown

/** What work has that happens whole or not at all. Its transaction begins with its first write. */
export interface TransactionContext extends Services {
  /**
   * Holds the name, in all processes, until the commit. A rule over several documents takes it before it reads them, or
   * two calls could race.
   */
  lock(name: string): Promise<void>
  /**
   * Makes lasting what was written so far: before a hash, a mail or an outside service. Nothing before it is ever
   * tried again. `undo` runs if the work fails later.
   */
  commit(options?: { undo?: Step }): Promise<void>
  /** A follow-up in a transaction of its own. The answer waits for it; its failure is logged, and undoes nothing. */
  afterCommit(work: Step): void
  /** The same for what nobody waits for, mails above all. Each of its writes stands alone. */
  afterAnswer(work: Step): void
  /** Travels with every copy of the context, so that `transaction` knows of the one under way. */
  readonly unit: UnitOfWork
}

/**
 * Runs the work whole or not at all, and again after a deadlock or a conflict. Within work that is under way it is a
 * part of that; after an early commit, a step of its own.
 */
export function transaction<R>(
  services: Services | TransactionContext, work: (context: TransactionContext) => Promise<R> | R,
): Promise<R> {
  if (!('unit' in services)) return new UnitOfWork(services).run(work)
  const { unit } = services
  return unit.isOver ? new UnitOfWork(unit.services).run(work) : unit.part(() => work(services))
}

/** Takes part in each commit of a transaction; `result` is there at the last one. */
type CommitHook<R> = (session: Session, result?: { value: R }) => Promise<void>

const mostTries = 6

/** Of a last commit that has failed: whether the database has made it, and only its answer was lost. */
type HasHappened = () => Promise<boolean>

/** What waits for a commit. */
interface Awaiting {
  pushes: Step[]
  followUps: Step[]
  background: Step[]
}
const nothing = (): Awaiting => ({ pushes: [], followUps: [], background: [] })

export class UnitOfWork {
  private readonly session: Session
  /** To which it comes back after a hash, a mail or an outside service. */
  private readonly work = atWork()
  private readonly context: TransactionContext
  private uncommitted = nothing()
  /** What waited for the commit of the step that has failed. */
  private doubtful = nothing()
  private readonly due = nothing()
  private readonly undoings: Step[] = []
  /** Something of the running step has happened for good. */
  private cannotRetry = false
  private tries = 0
  private asksOutside = false
  isOver = false
  /** One after the other. Once the mail server fails, the others wait for its job. */
  private letters: Promise<boolean | undefined> = Promise.resolve(true)
  private commitHook?: (session: Session) => Promise<void>

  constructor(readonly services: Services, private readonly usage?: Usage) {
    const { db, database, changes, mail, push } = services
    // A call that has met a conflict runs once more, and then holds what it changes before it looks.
    const isRepeatable = () => !!usage && !this.asksOutside && !this.isOver && !this.cannotRetry && this.tries === 1
    const session = (this.session = new Session(database, changes, isRepeatable))
    const later = (kind: keyof Awaiting) => (work: Step) => {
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
          // Pictures would fill the database.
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
        if (undo) this.undoings.unshift(undo)
      },
      afterCommit: later('followUps'),
      afterAnswer: later('background'),
    }
    // Every call comes by here, and a spread that gains fields takes several times as long.
    this.context = Object.assign({}, services, own)
  }

  async run<R>(
    work: (context: TransactionContext) => Promise<R> | R, commitHook?: CommitHook<R>, hasHappened?: HasHappened,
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
        const hasFailed = !(await hasHappened?.())
        if (!hasFailed) this.letGo(this.doubtful)
        await this.end(hasFailed)
      }
      // As long as the database cannot tell, nothing is undone either.
      await end().catch(() => this.services.background.add(logged(() => retryAfterOutage(this.services, end))))
      throw error
    }
  }

  /** Counts a question to an outside service, which nobody else's changes may make the work ask again. */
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
        this.uncommitted = nothing()
        if (this.cannotRetry || tries === mostTries || !(isDeadlock(error) || isConflict(error))) throw error
        if (isDeadlock(error)) await pause(Math.random() * 20 * tries)
      }
    }
  }

  /** The session, until the work is over. */
  private resumed(): Session | undefined {
    takes(this.work)
    return this.isOver ? undefined : this.session
  }

  private async commit(): Promise<void> {
    const { session } = this
    takes(this.work)
    // Also where the writes changed nothing: sent again after later calls, they would undo those.
    if (session.isOpen) {
      await this.commitHook?.(session)
      this.usage?.write(session)
    }
    if (!session.isAtRest) await session.commit()
    this.cannotRetry = true
    const awaiting = this.uncommitted
    this.uncommitted = nothing()
    this.letGo(awaiting)
  }

  private letGo({ pushes, followUps, background }: Awaiting): void {
    for (const push of pushes) push()
    this.due.followUps.push(...followUps)
    this.due.background.push(...background)
  }

  /** Does what has waited for the end. It tells of failures itself. */
  private async end(hasFailed: boolean): Promise<void> {
    this.commitHook = undefined
    const { followUps, background } = this.due
    if (hasFailed) followUps.unshift(...this.undoings)
    // Follow-ups may have their own.
    for (const followUp of followUps) await logged(() => this.step(followUp))
    // What is still running of failed work must not begin to write by itself.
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
