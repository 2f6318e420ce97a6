import { Worker } from 'node:worker_threads'
import { heartbeats, newHeartbeat } from '../../limits/watchdog'
import { atWork, during, requesterOf, tellWork, type Work } from '../../limits/work'
import { messageOf } from '../../report'
import { errorOf, readAnswer } from './answer'
import type { Row } from './database'
import { statementNames } from './statements'

interface Reply {
  /** PostgreSQL's answer to a statement. */
  bytes: Uint8Array
  /** Why the database could not be opened or closed. */
  failure?: { message: string }
  /** Milliseconds that the thread has worked on it. */
  took: number
}

interface Question {
  work: Work
  resolve(rows: Row[]): void
  reject(error: Error): void
}

interface Opening {
  dataDir?: string
  loadDataDir?: Blob
  startParams: string[]
}

/** The embedded database, as the server's thread sees it. It answers requests one by one, in their order. */
export class DatabaseThread {
  private readonly heartbeat = newHeartbeat()
  private readonly worker = new Worker(new URL('./pglite.js', import.meta.url), { workerData: this.heartbeat.signs })
  /** Requests without an answer. The thread is working on the first. */
  private readonly questions: Question[] = []
  private readonly nameOf = statementNames()
  private isEnding = false

  /** Called with the milliseconds that each statement has taken. */
  worked: (time: number) => void = () => {}

  constructor() {
    heartbeats.add(this.heartbeat)
    this.worker.on('message', (reply: Reply) => this.take(reply))
    this.worker.on('error', hasStopped)
    this.worker.on('exit', () => this.isEnding || hasStopped('su hilo ha terminado'))
  }

  async open(options: Opening): Promise<void> {
    await this.ask(atWork(), 'open', options)
  }

  async close(): Promise<void> {
    await this.ask(atWork(), 'close')
  }

  /** Closes the database for good. Later requests are rejected. */
  async end(): Promise<void> {
    const closed = this.close()
    this.isEnding = true
    await closed.finally(() => this.stop())
  }

  async stop(): Promise<void> {
    this.isEnding = true
    heartbeats.delete(this.heartbeat)
    await this.worker.terminate()
  }

  async query<T extends Row>(work: Work, sql: string, values: unknown[] = []): Promise<T[]> {
    return this.ask(work, 'query', sql, values.map(asText), this.nameOf(sql)) as Promise<T[]>
  }

  async run(work: Work, script: string): Promise<void> {
    await this.ask(work, 'run', script)
  }

  private ask(work: Work, ...request: [string, ...unknown[]]): Promise<Row[]> {
    if (this.isEnding) return Promise.reject(new Error('The database is closed'))
    this.worker.postMessage(request, [])
    return new Promise((resolve, reject) => {
      this.questions.push({ work, resolve, reject })
      this.tellWork()
    })
  }

  private tellWork(): void {
    if (this.questions[0]) tellWork(this.questions[0].work, this.heartbeat.work)
  }

  private take({ bytes, failure, took }: Reply): void {
    const { work, resolve, reject } = this.questions.shift()!
    this.tellWork()
    this.worked(took)
    // The requester is charged for the time of both threads.
    requesterOf(work).pay(took)
    const { rows, error = failure && errorOf(failure) } = during(work, () => readAnswer(bytes))
    // After a `PANIC`, mostly because the disk is full, the database would never answer again.
    if (error?.severity === 'PANIC') hasStopped(error)
    if (error) reject(error)
    else resolve(rows)
  }
}

function hasStopped(error: unknown): never {
  console.error('La base de datos se ha detenido:', messageOf(error))
  process.exit(1)
}

/** Returns a parameter in PostgreSQL's text format. */
function asText(value: unknown): string | null {
  if (value === null || value === undefined) return null
  if (Array.isArray(value)) return `{${value.map((each) => `"${String(each).replace(/["\\]/g, '\\$&')}"`).join()}}`
  return typeof value === 'string' ? value : String(value as number | boolean)
}
