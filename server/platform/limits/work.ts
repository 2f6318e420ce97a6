import { Queue } from '../semaphore'
import { Turns, use } from './turns'

/**
 * One thread serves everybody, so its time is counted to those for whom it works. Each stretch of it, until nothing is
 * left to do at once, belongs to one piece of work: where the answers for several come together, each goes on in a
 * stretch of its own. So it is always known whose work it is that takes long.
 */

/** For whom a thread works: an account, and the address that it is used from. He pays for that with his turns. */
export class Requester {
  account?: string
  isForOthers?: boolean

  constructor(readonly address: string) {}

  /** The address stands for a visitor. */
  get name(): string {
    return this.account ?? this.address
  }

  /** The same, who stands by himself for what others wait for too. */
  forOthers(): Requester {
    return Object.assign(new Requester(this.address), { account: this.account, isForOthers: true })
  }

  pay(milliseconds: number): void {
    use(this, milliseconds)
  }
}

export interface Work {
  /** The method, the publication or the address that was asked for. */
  name: string
  requester?: Requester
  /** Nobody else can ask the database until it is done. */
  isAwaited?: boolean
}

/** Jobs, and whatever else Korvana does by itself. */
const own: Work = { name: 'tareas propias' }

let present: Work | undefined
let since = 0
/** The milliseconds of work after which those who knock are heard before others go on. */
const longestUnheard = 10
let sinceHeard = 0
/** Whoever knocks meanwhile waits with the others. */
let isListening = false
/** Those whose answers are there, and who go on after the present work. */
const turns = new Turns()
/** They go on before all others, who wait for them. */
const awaited = new Queue<() => void>()

/** What the thread does now, in a line that another thread can read; empty while it is for nobody. */
export const presentWork = new Uint8Array(new SharedArrayBuffer(512))
/** Counts the stretches, for that thread. */
export const stretches = new Int32Array(new SharedArrayBuffer(8))
const encoder = new TextEncoder()
const lineEnd = 10

export const atWork = (): Work => present ?? own

/** From here on the thread works for this. To be called where something was waited for. */
export const goOn = (work: Work): Promise<void> => new Promise((go) => whenFree(work, go))

function whenFree(work: Work, go: () => void): void {
  if (!(isListening && present !== work) && tryGoOn(work)) go()
  else if (work.isAwaited) awaited.join(() => whenFree(work, go))
  else turns.join(requesterOf(work), () => whenFree(work, go))
}

/** Korvana itself waits for its turn, and pays, like anybody else. */
const itself = new Requester('')
/** In whose turn it is done. */
export const requesterOf = ({ requester }: Work): Requester => requester ?? itself

/** As `goOn`, where the thread is free, as it is for whoever has waited for something that is not ours. */
export function tryGoOn(work: Work): boolean {
  if (present) return present === work
  begin(work)
  // The next tick comes when all promises that can go on have done so.
  process.nextTick(rest)
  return true
}

/** For what is done at once. */
export function during<R>(work: Work, act: () => R): R {
  begin(work)
  try {
    return act()
  } finally {
    end()
  }
}

function begin(work: Work): void {
  present = work
  since = performance.now()
  // Before the line: whoever is next is not taken for the one who took long.
  Atomics.add(stretches, 0, 1)
  tellWork(work, presentWork)
}

export function tellWork({ name, requester }: Work, line: Uint8Array): void {
  encoder.encodeInto(requester ? `${name} ${requester.address} ${requester.account ?? ''}\n` : '\n', line)
}

/** Gives the milliseconds that it has taken. */
function end(): number {
  const time = performance.now() - since
  if (present) requesterOf(present).pay(time)
  present = undefined
  presentWork[0] = lineEnd
  return time
}

function rest(): void {
  sinceHeard += end()
  if (isListening) return
  if (sinceHeard < longestUnheard) return letNextBegin()
  isListening = true
  setImmediate(() => {
    isListening = false
    sinceHeard = 0
    letNextBegin()
  })
}

const settled = Promise.resolve()

function letNextBegin(): void {
  const begin = awaited.next() ?? turns.next()
  // Its stretch ends with the next tick, which comes before what a tick has settled.
  if (begin) void settled.then(begin)
}

/** Asks something outside, and goes on with the same work when the answer is there. */
export function carriedOn<R>(ask: (work: Work) => Promise<R>): Promise<R> {
  const work = atWork()
  return new Promise((answer, fail) => {
    ask(work).then((given) => whenFree(work, () => answer(given)), (error: Error) => whenFree(work, () => fail(error)))
  })
}
