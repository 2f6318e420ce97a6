import { placesOf } from '../address'
import { Line } from '../semaphore'

/** Who is served: an account, or a visitor by his address. */
export interface Party {
  name: string
  address: string
}

/** After so many milliseconds half of it is forgotten. */
const halfLife = 3 * 60_000
/** Longer pieces weigh no more for each millisecond: a server that has just begun is slow for whoever comes first. */
const longestPart = 20
/** A gym stands behind one address. */
const peopleAtAddress = 10
/** What a page takes that opens. With each doubling somebody stands one line further back. */
const little = 50
const furthest = 12
/** Whoever has waited longest, wherever he stands, has such a part of the time that all others take. */
const mercy = 1 / 3

interface Burden {
  amount: number
  at: number
}

/**
 * How much each person and each address has held up others of late, on whichever thread: the milliseconds of each piece
 * of work, squared. What takes twice as long is met by twice as many, and each of them waits twice as long.
 */
const burdens = new Map<string, Burden>()
let mostKept = 1000

const leftOf = ({ amount, at }: Burden, now: number) => amount * 2 ** ((at - now) / halfLife)

function add(who: string, more: number, now: number): void {
  const known = burdens.get(who)
  if (known) {
    known.amount = more + leftOf(known, now)
    known.at = now
    return
  }
  burdens.set(who, { amount: more, at: now })
  if (burdens.size < mostKept) return
  for (const [each, burden] of burdens) if (leftOf(burden, now) < 1) burdens.delete(each)
  mostKept = Math.max(2 * burdens.size, 1000)
}

function linesBack(who: string, now: number): number {
  const known = burdens.get(who)
  return known ? Math.min(Math.floor(Math.log2(1 + leftOf(known, now) / little)), furthest) : 0
}

const at = (place: string) => `at ${place}`

/** Somebody has had a thread for so long. */
export function use({ name, address }: Party, milliseconds: number): void {
  const now = performance.now()
  const burden = milliseconds * Math.min(milliseconds, longestPart)
  add(name, burden, now)
  for (const [place, times] of placesOf(address)) add(at(place), burden / peopleAtAddress / times, now)
}

/** How many lines somebody stands behind those who have held up nobody. */
export function standing({ name, address }: Party): number {
  const now = performance.now()
  let most = 0
  for (const [place] of placesOf(address)) most = Math.max(most, linesBack(at(place), now))
  return linesBack(name, now) + most
}

interface Person {
  key: string
  party: Party
  waiting: Line<() => void>
  /** Where he stands. */
  line?: Set<Person>
}

/**
 * Those who wait for a thread that serves everybody. Whoever has held up others less goes first, and those who are
 * alike take turns: so nobody waits for long because of those who ask much, from however many accounts and addresses;
 * and where nobody else asks, they have the thread for themselves.
 */
export class Turns {
  private readonly lines = Array.from({ length: 2 * furthest + 1 }, () => new Set<Person>())
  /** Whoever has waited longest is the first. */
  private readonly persons = new Map<string, Person>()
  /** Whoever has waited longest has his turn since then, and after so many others it is over. */
  private merciful?: { since: number; left: number }
  private mercifulAt = 0
  /** Has more to do, and stands again when it is known how long this takes. */
  private served?: Person

  /** So many are served at once. */
  constructor(private readonly places = 1) {}

  join({ name, address }: Party, begin: () => void): void {
    const key = `${name} ${address}`
    const known = this.persons.get(key)
    if (known) return known.waiting.join(begin)
    // Whoever pays may have signed in before his turn comes.
    const person = { key, party: { name, address }, waiting: new Line<() => void>() }
    person.waiting.join(begin)
    this.persons.set(key, person)
    this.stand(person)
  }

  /** The next one, who does not wait any more. */
  next(): (() => void) | undefined {
    if (this.merciful && !--this.merciful.left) {
      const now = performance.now()
      this.mercifulAt = now + (now - this.merciful.since) / mercy
      this.merciful = undefined
    }
    if (!this.persons.size) return undefined
    if (this.served) this.stand(this.served)
    this.served = undefined
    const now = performance.now()
    if (!this.merciful && now >= this.mercifulAt) {
      for (const person of this.persons.values()) {
        this.merciful = { since: now, left: this.places }
        return this.begin(person)
      }
    }
    for (const line of this.lines) {
      for (const person of line) {
        const begin = this.begin(person)
        if (!person.waiting.isEmpty) {
          line.delete(person)
          this.served = person
        }
        return begin
      }
    }
    return undefined
  }

  private stand(person: Person): void {
    person.line = this.lines[standing(person.party)]!.add(person)
  }

  private begin(person: Person): (() => void) | undefined {
    this.persons.delete(person.key)
    const begin = person.waiting.next()
    if (person.waiting.isEmpty) person.line?.delete(person)
    else this.persons.set(person.key, person)
    return begin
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
