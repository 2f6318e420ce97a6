import { Queue } from '../semaphore'

/** Somebody who is served: an account, or a visitor, whose name is the address. */
export interface Party {
  name: string
  address: string
  /** True for work that others wait for too. It has its own queue, apart from the person's other requests. */
  isForOthers?: boolean
}

/** Returns the key of a party's queue. An account has one per address: a crowded address delays it only there. */
export const queueKeyOf = ({ name, address, isForOthers = false }: Party): string => `${name} ${address} ${isForOthers}`

/** Milliseconds after which half of the used time is forgotten. */
const halfLife = 3 * 60_000
/** The time of an address is divided by this, since a whole gym may share one. */
const peopleAtAddress = 10
/** Milliseconds, about as many as opening a page takes. Each doubling of the used time puts somebody one queue back. */
const little = 25
const furthest = 12
/** The time for those who have waited longest, in any queue, as a share of the time that all others take. */
const agingShare = 1 / 3

/** Milliseconds that each person and each address has used recently, in all threads. */
const [ofPersons, ofAddresses] = [new Map<string, number>(), new Map<string, number>()]

/** Counts the time for which somebody has used a thread. */
export function addTime({ name, address }: Party, milliseconds: number): void {
  ofPersons.set(name, (ofPersons.get(name) ?? 0) + milliseconds)
  ofAddresses.set(address, (ofAddresses.get(address) ?? 0) + milliseconds / peopleAtAddress)
}

export function forgetHalf(): void {
  for (const used of [ofPersons, ofAddresses]) {
    for (const [who, time] of used) {
      if (time < 1) used.delete(who)
      else used.set(who, time / 2)
    }
  }
}
setInterval(forgetHalf, halfLife).unref()

const queuesBack = (time = 0) => Math.min(Math.floor(Math.log2(1 + time / little)), furthest)

/** Returns the number of somebody's queue: 0 for those who have used little. */
export const queueNumberOf = ({ name, address }: Party): number =>
  queuesBack(ofPersons.get(name)) + queuesBack(ofAddresses.get(address))

interface Person extends Party {
  key: string
  waiting: Queue<() => void>
  /** The order of joining: the person with the smallest number has waited longest. */
  number: number
}

/**
 * The queue for a thread that serves everybody, a multilevel feedback queue: people who have used less time recently go
 * first, and equal ones take turns (round robin). So nobody waits for long because others ask much, from however many
 * accounts and addresses. If nobody else asks, a person has the thread alone.
 */
export class Turns {
  private readonly queues = Array.from({ length: 2 * furthest + 1 }, () => new Queue<Person>())
  private readonly persons = new Map<string, Person>()
  private stood = 0
  /** Set while the person who has waited longest is served: since when, and for how many more calls of `next`. */
  private aging?: { since: number; left: number }
  private agingAt = 0
  /** The person who was served last and has more to do. They queue again once it is known how long this has taken. */
  private served?: Person

  /** `places` is how many are served at once. */
  constructor(private readonly places = 1) {}

  join(party: Party, begin: () => void): void {
    const key = queueKeyOf(party)
    const known = this.persons.get(key)
    if (known) return known.waiting.join(begin)
    // Copied, since a visitor may sign in before their turn comes, and has another name then.
    const { name, address } = party
    const person = { key, name, address, waiting: new Queue<() => void>(), number: 0 }
    person.waiting.join(begin)
    this.persons.set(key, person)
    this.stand(person)
  }

  /** Removes the next one from the queue, and returns its `begin`. */
  next(): (() => void) | undefined {
    const now = performance.now()
    if (this.aging && !--this.aging.left) {
      this.agingAt = now + (now - this.aging.since) / agingShare
      this.aging = undefined
    }
    // Nobody waits. The time until somebody asks again must not count for the person who had waited longest.
    if (!this.persons.size) return void (this.aging = undefined)
    if (this.served) this.stand(this.served)
    const isAging = !this.aging && now >= this.agingAt
    if (isAging) this.aging = { since: now, left: this.places }
    const person = (isAging ? this.longestWaiting : this.queues.find(({ first }) => first))!.next()!
    const begin = person.waiting.next()
    this.served = person.waiting.first && person
    if (!this.served) this.persons.delete(person.key)
    return begin
  }

  private stand(person: Person): void {
    person.number = this.stood++
    this.queues[queueNumberOf(person)]!.join(person)
  }

  private get longestWaiting(): Queue<Person> {
    const numberOf = ({ first }: Queue<Person>) => first?.number ?? Infinity
    return this.queues.reduce((longest, queue) => (numberOf(queue) < numberOf(longest) ? queue : longest))
  }
}

/** Runs a limited number of tasks at once. As places become free, the others begin in the order of `Turns`. */
export class FairSemaphore {
  private readonly turns: Turns

  constructor(private free: number) {
    this.turns = new Turns(free)
  }

  async run<R>(party: Party, work: () => Promise<R>): Promise<R> {
    if (this.free) this.free--
    else await new Promise<void>((begin) => this.turns.join(party, begin))
    try {
      return await work()
    } finally {
      const next = this.turns.next()
      if (next) next()
      else this.free++
    }
  }
}
