import type { Deed, Person, Place, Read } from './act'

/** Records the calls of the storm test, and what has to be there for them in the end. */

export interface Entry {
  who: string
  act: string
  mark: string
  at: Date
  deed: Deed
  refusals: RegExp[]
  /** Missing while the call is pending. */
  outcome?: 'confirmed' | { refused: string }
  /** When the outcome arrived. */
  answeredAt?: Date
}

const marks = /[A-Z][a-z]+\d_\d{6}_/g
export const markOf = (device: string, count: number): string => `${device}_${String(count).padStart(6, '0')}_`

/** Leaves out `version`, which tells which call has changed a record last, and nothing about its content. */
const textOf = (thing: unknown): string =>
  JSON.stringify(thing, (key, value: unknown) => (key === 'version' ? undefined : value)) ?? ''

/** Counts for each mark in how many of the things it occurs. */
function countMarks(things: readonly unknown[]): Map<string, number> {
  const counts = new Map<string, number>()
  for (const thing of things) {
    for (const mark of new Set(textOf(thing).match(marks))) counts.set(mark, (counts.get(mark) ?? 0) + 1)
  }
  return counts
}

export class CallLog {
  readonly entries: Entry[] = []

  note(entry: Entry, answer: Promise<unknown>): void {
    this.entries.push(entry)
    const hear = (outcome: Entry['outcome']) => {
      entry.outcome = outcome
      entry.answeredAt = new Date()
    }
    answer.then(
      () => hear('confirmed'),
      (error: { reason?: string }) => hear({ refused: error.reason ?? String(error) }),
    )
  }

  /** Returns the refusals that should not have happened. */
  refused(): string[] {
    return this.entries.filter(({ outcome, refusals }) =>
      typeof outcome === 'object' && !refusals.some((each) => each.test(outcome.refused))).map(describeEntry)
  }

  private at(place: Place): Entry[] {
    return this.entries.filter(({ deed }) => deed.in === place)
  }

  places(): Place[] {
    return [...new Set(this.entries.flatMap(({ deed }) => deed.in ?? []))]
  }

  /** Returns the calls whose things are missing in the database, or are there too often. */
  missing(place: Place, read: Read): string[] {
    const [expected, there] = [this.expected(place), countMarks(place.find(read))]
    return this.at(place).flatMap((entry) => {
      const [due, found] = [expected.get(entry.mark) ?? 0, there.get(entry.mark) ?? 0]
      return due === found ? [] : [`There ${found} times instead of ${due}: ${describeEntry(entry)}`]
    })
  }

  /** Returns the calls whose things somebody's page does not show as often as they are stored. */
  shownWrongly(place: Place, store: Read, page: Read, person: Person, reaches: (clientId: string) => boolean) {
    const stored = countMarks(place.find(store).filter((thing) => place.isFor(thing, person, reaches)))
    const shown = countMarks(place.find(page))
    return this.at(place).flatMap((entry) => {
      const [due, found] = [stored.get(entry.mark) ?? 0, shown.get(entry.mark) ?? 0]
      return due === found ? [] : [`${person.name} sees ${found} of ${due}: ${describeEntry(entry)}`]
    })
  }

  private expected(place: Place): Map<string, number> {
    const expected = new Map<string, number>()
    const latest = new Map<string, string>()
    const gone = new Map<string, string[]>()
    const kept = new Set<string>()
    const replaced = new Set<string>()
    for (const { outcome, deed, who, mark } of this.entries) {
      if (outcome !== 'confirmed') continue
      const { removes, keeps, over, replaces } = deed
      if (keeps) kept.add(keeps)
      for (const former of replaces?.match(marks) ?? []) replaced.add(former)
      const id = removes?._id ?? removes?.id
      if (id) gone.set(id, textOf(removes).match(marks) ?? [])
      if (deed.in !== place) continue
      expected.set(mark, deed.times ?? 1)
      if (!over) continue
      expected.set(latest.get(`${who} ${over}`) ?? '', 0)
      latest.set(`${who} ${over}`, mark)
    }
    for (const former of replaced) expected.set(former, 0)
    for (const id of kept) gone.delete(id)
    // Two people may remove the same thing, and somebody may remove a thing that only his own page has shown.
    for (const mark of [...gone.values()].flatMap((found) => [...new Set(found)])) {
      const before = expected.get(mark)
      if (before) expected.set(mark, before - 1)
    }
    return expected
  }
}

/** Describes a call for the message of a failed test: who made it, when, and with what outcome. */
export function describeEntry({ who, act, at, deed, outcome }: Entry): string {
  const end = typeof outcome === 'object' ? `refused (${outcome.refused})` : outcome ?? 'without an answer'
  const args = JSON.stringify(deed.args)
  return `${at.toISOString().slice(11, 23)} ${who} ${act}, ${end}: ${deed.name} ${args.slice(0, 300)}`
}
