import { Line } from '../semaphore'

/** Milliseconds. */
const share = 3
/** So many rounds somebody sits out at most, however long he has been served. */
const longestRest = 100

interface Waiting {
  who: string
  begin(): void
}

/** Whoever has used more than his share of one round sits out the next ones. Whoever comes anew is in the present. */
class Rounds {
  /** For the present round and those after it, which take the places of those before. */
  private readonly lines: Line<Waiting>[] = []
  private present = 0
  private size = 0
  /** The round in which each goes on. The fraction is what he has used of his share there. */
  private readonly due = new Map<string, number>()

  get isEmpty(): boolean {
    return !this.size
  }

  join(who: string, begin: () => void): void {
    this.size++
    this.stand({ who, begin })
  }

  /** The next one, who does not wait any more. */
  next(): (() => void) | undefined {
    while (this.size) {
      const first = this.lineIn(0).next()
      if (!first) this.present++
      else if (this.rest(first.who)) this.stand(first)
      else {
        this.size--
        return first.begin
      }
    }
    // Nobody has to wait for them.
    this.due.clear()
    return undefined
  }

  used(who: string, milliseconds: number): void {
    const due = Math.max(this.due.get(who) ?? 0, this.present) + milliseconds / share
    this.due.set(who, Math.min(due, this.present + longestRest))
  }

  /** The rounds that somebody sits out from now on. */
  rest(who: string): number {
    return Math.max(Math.floor(this.due.get(who) ?? 0) - this.present, 0)
  }

  private stand(waiting: Waiting): void {
    this.lineIn(this.rest(waiting.who)).join(waiting)
  }

  private lineIn(rounds: number): Line<Waiting> {
    return (this.lines[(this.present + rounds) % (longestRest + 1)] ??= new Line())
  }
}

/** Who is served: an account, or a visitor by his address. */
export interface Party {
  name: string
  address: string
}

/**
 * Those who wait for a thread that serves everybody: each address has its turn, and there each account. So nobody waits
 * for long because of somebody who asks much, from however many accounts; and where nobody else asks, he has the thread
 * for himself.
 */
export class Turns {
  private readonly addresses = new Rounds()
  private readonly persons = new Map<string, Rounds>()

  join({ name, address }: Party, begin: () => void): void {
    const persons = this.persons.get(address) ?? new Rounds()
    this.persons.set(address, persons)
    persons.join(name, begin)
    this.addresses.join(address, () => {
      const next = persons.next()!
      if (persons.isEmpty) this.persons.delete(address)
      next()
    })
  }

  /** Lets the next one begin, if somebody waits. */
  next(): (() => void) | undefined {
    return this.addresses.next()
  }

  used({ name, address }: Party, milliseconds: number): void {
    this.addresses.used(address, milliseconds)
    this.persons.get(address)?.used(name, milliseconds)
  }

  /** How long somebody would wait, beside others. */
  rest({ name, address }: Party): number {
    return this.addresses.rest(address) + (this.persons.get(address)?.rest(name) ?? 0)
  }
}
