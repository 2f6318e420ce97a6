import { Queue } from '../semaphore'
import { addTime, Turns } from './turns'

/**
 * Charges the time of the server's thread to the people for whom it works. A stretch of time lasts until nothing more
 * can be done at once, and belongs to one piece of work. If the answers for several arrive together, each continues in
 * a stretch of its own. So it is always known whose work takes long.
 */

/** Somebody for whom a thread works: an account, and its current address. The used time delays their next turns. */
export class Requester {
  account?: string
  isForOthers?: boolean

  constructor(readonly address: string) {}

  /** The account, or the address of a visitor. */
  get name(): string {
    return this.account ?? this.address
  }

  /** Returns the same requester with a queue of their own, for work that others wait for too. */
  forOthers(): Requester {
    return Object.assign(new Requester(this.address), { account: this.account, isForOthers: true })
  }

  pay(milliseconds: number): void {
    addTime(this, milliseconds)
  }
}

export interface Work {
  /** The requested method, publication or address. */
  name: string
  requester?: Requester
  /** True while this work has reserved the embedded database, so that all others wait for it. */
  isAwaited?: boolean
}

/** The work that nobody has requested, such as jobs. */
const own: Work = { name: 'tareas propias' }

let currentWork: Work | undefined
let since = 0
/** Milliseconds of work after which the event loop has to turn, to receive new requests, before others continue. */
const longestUnheard = 10
let sinceHeard = 0
/** True during that turn. Work that becomes ready meanwhile queues with the others. */
let isPolling = false
/** Work that can continue, and waits for the current one. */
const turns = new Turns()
/** Work that has reserved the database. It continues first, since all others wait for it. */
const awaited = new Queue<() => void>()

/** The current work as a line that the watchdog reads. Empty while the thread works for nobody. */
export const presentWork = new Uint8Array(new SharedArrayBuffer(512))
/** Counts the stretches, for the watchdog. */
export const stretches = new Int32Array(new SharedArrayBuffer(8))
const encoder = new TextEncoder()
const lineEnd = 10

export const atWork = (): Work => currentWork ?? own

/** Waits until the thread is free and works for this. To be called after every wait for something else. */
export const resume = (work: Work): Promise<void> => new Promise((go) => whenFree(work, go))

function whenFree(work: Work, go: () => void): void {
  if (!(isPolling && currentWork !== work) && tryResume(work)) go()
  else if (work.isAwaited) awaited.join(() => whenFree(work, go))
  else turns.join(requesterOf(work), () => whenFree(work, go))
}

/** The requester of Korvana's own work, which has to wait and pay like others. */
const itself = new Requester('')
/** Returns the requester in whose turn the work is done. */
export const requesterOf = ({ requester }: Work): Requester => requester ?? itself

/** Like `resume`, but returns false if other work has the thread. It is free after a wait for something outside. */
export function tryResume(work: Work): boolean {
  if (currentWork) return currentWork === work
  begin(work)
  // This tick comes when all promises that can continue have done so.
  process.nextTick(endStretch)
  return true
}

/** Runs something synchronous as this work. */
export function during<R>(work: Work, act: () => R): R {
  begin(work)
  try {
    return act()
  } finally {
    end()
  }
}

function begin(work: Work): void {
  currentWork = work
  since = performance.now()
  // Before the line changes: otherwise this work could be blamed for the time of the last one.
  Atomics.add(stretches, 0, 1)
  tellWork(work, presentWork)
}

export function tellWork({ name, requester }: Work, line: Uint8Array): void {
  encoder.encodeInto(requester ? `${name} ${requester.address} ${requester.account ?? ''}\n` : '\n', line)
}

/** Ends the stretch, and returns the milliseconds that it has taken. */
function end(): number {
  const time = performance.now() - since
  if (currentWork) requesterOf(currentWork).pay(time)
  currentWork = undefined
  presentWork[0] = lineEnd
  return time
}

function endStretch(): void {
  sinceHeard += end()
  if (isPolling) return
  if (sinceHeard < longestUnheard) return letNextBegin()
  isPolling = true
  setImmediate(() => {
    isPolling = false
    sinceHeard = 0
    letNextBegin()
  })
}

const settled = Promise.resolve()

function letNextBegin(): void {
  const begin = awaited.next() ?? turns.next()
  // Not called directly: the next tick, which ends its stretch, would come before its promises continue.
  if (begin) void settled.then(begin)
}

/** Runs `ask`, which waits for something outside, and continues the same work afterwards. */
export function resumeAfter<R>(ask: (work: Work) => Promise<R>): Promise<R> {
  const work = atWork()
  return new Promise((answer, fail) => {
    ask(work).then((given) => whenFree(work, () => answer(given)), (error: Error) => whenFree(work, () => fail(error)))
  })
}
