import { Queue } from '../semaphore'

/** Who is served: an account, or a visitor by his address. */
export interface Party {
  name: string
  address: string
  /** Others wait for it too, and must not wait for all that he asks for himself. */
  isForOthers?: boolean
}

/** Where he queues. At home he does not wait for those who hold up his phone elsewhere. */
export const standOf = ({ name, address, isForOthers = false }: Party): string => `${name} ${address} ${isForOthers}`

/** After so many milliseconds half of it is forgotten. */
const halfLife = 3 * 60_000
/** A gym stands behind one address. */
const peopleAtAddress = 10
/**
 * Milliseconds, about as many as a page takes that opens. With each doubling somebody stands one queue further back.
 */
const little = 25
const furthest = 12
/** Whoever has waited longest, wherever he stands, has such a part of the time that all others take. */
const mercy = 1 / 3

/** The milliseconds that each has had of late, of whichever thread. */
const [ofPersons, ofAddresses] = [new Map<string, number>(), new Map<string, number>()]

/** Somebody has had a thread for so long. */
export function use({ name, address }: Party, milliseconds: number): void {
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

/** How many queues somebody stands behind those who have used little. */
export const standing = ({ name, address }: Party): number =>
  queuesBack(ofPersons.get(name)) + queuesBack(ofAddresses.get(address))

interface Person extends Party {
  key: string
  waiting: Queue<() => void>
  /** Whoever has the smallest has waited longest. */
  number: number
}

/**
 * Those who wait for a thread that serves everybody, in a multilevel feedback queue: whoever has used less of late goes
 * first, and those who are alike take turns (round robin). So nobody waits for long because of those who ask much, from
 * however many accounts and addresses; and where nobody else asks, they have the thread for themselves.
 */
export class Turns {
  private readonly queues = Array.from({ length: 2 * furthest + 1 }, () => new Queue<Person>())
  private readonly persons = new Map<string, Person>()
  private stood = 0
  /** Whoever has waited longest has his turn since then, and after so many others it is over. */
  private merciful?: { since: number; left: number }
  private mercifulAt = 0
  /** Has more to do, and stands again when it is known how long this takes. */
  private served?: Person

  /** So many are served at once. */
  constructor(private readonly places = 1) {}

  join(party: Party, begin: () => void): void {
    const key = standOf(party)
    const known = this.persons.get(key)
    if (known) return known.waiting.join(begin)
    // A copy: a visitor may have signed in before his turn comes, and has another name then.
    const { name, address } = party
    const person = { key, name, address, waiting: new Queue<() => void>(), number: 0 }
    person.waiting.join(begin)
    this.persons.set(key, person)
    this.stand(person)
  }

  /** The next one, who does not wait any more. */
  next(): (() => void) | undefined {
    const now = performance.now()
    if (this.merciful && !--this.merciful.left) {
      this.mercifulAt = now + (now - this.merciful.since) / mercy
      this.merciful = undefined
    }
    // Nobody waits because of him, and it may be long until somebody asks again.
    if (!this.persons.size) return void (this.merciful = undefined)
    if (this.served) this.stand(this.served)
    const isMerciful = !this.merciful && now >= this.mercifulAt
    if (isMerciful) this.merciful = { since: now, left: this.places }
    const person = (isMerciful ? this.longestWaiting : this.queues.find(({ first }) => first))!.next()!
    const begin = person.waiting.next()
    this.served = person.waiting.first && person
    if (!this.served) this.persons.delete(person.key)
    return begin
  }

  private stand(person: Person): void {
    person.number = this.stood++
    this.queues[standing(person)]!.join(person)
  }

  private get longestWaiting(): Queue<Person> {
    const numberOf = ({ first }: Queue<Person>) => first?.number ?? Infinity
    return this.queues.reduce((longest, queue) => (numberOf(queue) < numberOf(longest) ? queue : longest))
  }
}

/** Lets so many pieces of work run at once. The others begin in their turns, as places come free. */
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
