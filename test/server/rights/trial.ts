import type { z } from 'zod'
import { CallError } from '@/client/platform/connection/serverConnection'
import type { CollectionName } from '@/collections/documents'
import type { ServerCollection } from '@/server/platform/database/documents/types'
import type { Server } from '@/server/server'
import { type TestPage, testPage } from '../support'
import { createPeople, type Own, ownToken, type Part } from './people'
import type { Sample } from './sample'
import { misfit, unfilledIds } from './shapes'
import { swaps } from './swaps'
import { collectionNames, type Effect } from './witness'

/** Tries one declaration: for people who may use it, with their own ids and with strangers', and for all others. */

export interface Trial {
  server: Server
  deeds(): Effect[]
  kind: 'methods' | 'publications'
  name: string
  shapes: z.ZodType[]
}

interface Outcome {
  /** True if the method was answered, or the publication has sent something. */
  isServed: boolean
  reason?: string
  /** Everything that has reached the page. */
  told: string
  deeds: Effect[]
}

const parts: Record<Sample['by'], Part[]> = {
  visitor: ['visitor'],
  member: ['owner', 'collaborator', 'client'],
  trainer: ['owner', 'collaborator'],
  owner: ['owner'],
  collaborator: ['collaborator'],
  client: ['client'],
}

/** Refusals that are not about permissions. */
const accidents = /No podemos aceptarlo|Algo ha ido mal|app se ha actualizado|Demasiad.s (intentos|peticiones)/

/** Returns what is wrong with the declaration or its samples, one line for each fault. */
export async function faultsOf(trial: Trial, samples: Sample[]): Promise<string[]> {
  const rightful = samples.flatMap(({ by }) => parts[by])
  const others = rightful.includes('visitor') ? [] : ['visitor' as const, ...parts.member]
  const faults: string[] = []
  const calls: (readonly unknown[])[] = []
  for (const sample of samples) {
    for (const [index, part] of parts[sample.by].entries()) {
      const scene = await setScene(trial, sample, part)
      calls.push(scene.args)
      const problem = misfit(trial.shapes, scene.args)
      if (problem) return [`the sample does not fit: ${problem}`]
      const intruders = index ? [] : others.filter((other) => !rightful.includes(other))
      for (const intruder of intruders) faults.push(...(await callAsOther(trial, scene, intruder)))
      faults.push(...(await attack(trial, scene)))
      if (faults.length) return faults
    }
  }
  return [...faults, ...unfilledIds(trial.shapes, calls).map((place) => `no sample gives the id at ${place}`)]
}

type Scene = Awaited<ReturnType<typeof setScene>>
type Entered = Scene & { page: TestPage }

/** Creates new people with what the sample needs, and the calls with which the caller could reach strangers. */
async function setScene({ server, shapes }: Trial, sample: Sample, part: Part) {
  const { own, strangers } = await createPeople(server.services, part)
  const argsOf = async (people: Own) => {
    await sample.given?.(people)
    return (await sample.args?.(people)) ?? []
  }
  const args = await argsOf(own)
  const attacks = new Map<string, { place: string; args: readonly unknown[] }>()
  for (const stranger of strangers) {
    const theirs = await argsOf(stranger)
    const single = swaps(args, theirs, (text) => otherIds(stranger, text))
    for (const { place, value } of single.length ? [...single, { place: 'every place', value: theirs }] : []) {
      const key = JSON.stringify(value)
      if (Array.isArray(value) && !attacks.has(key) && !misfit(shapes, value)) attacks.set(key, { place, args: value })
    }
  }
  return { sample, part, own, strangers, args, attacks: [...attacks.values()] }
}

/** Returns the account of a person for the id of his record, and the other way round. */
const otherIds = ({ owner, collaborator, client }: Own, text: string): string[] =>
  [owner, collaborator, client].flatMap(({ id, accountId }) => ({ [id]: [accountId], [accountId]: [id] })[text] ?? [])

/** Makes the permitted call for somebody who may not make it. */
async function callAsOther(trial: Trial, { own, args }: Scene, part: Part): Promise<string[]> {
  const page = await pageOf(trial, own, part)
  const outcome = await attempt(trial, page, args).finally(page.close)
  const served = outcome.isServed ? [`is served: ${outcome.told.slice(0, 200)}`] : []
  return [...served, ...accident(outcome), ...outcome.deeds.map(({ what }) => what)]
    .map((fault) => `the ${part}, whom no sample names: ${fault}`)
}

/**
 * Makes the attacks, and then the permitted call. Since it succeeds on the same page and with the same documents, the
 * attacks were refused for their ids.
 */
async function attack(trial: Trial, first: Scene): Promise<string[]> {
  const { sample, part } = first
  const enter = async (scene: Scene) => {
    const page = await pageOf(trial, scene.own, part)
    await sample.before?.(page, scene.own)
    return { ...scene, page }
  }
  const mayServe = trial.kind === 'publications' || sample.ignores || sample.open
  let scene = await enter(first)
  try {
    for (const index of first.attacks.keys()) {
      const { place, args } = scene.attacks[index]!
      const outcome = await attempt(trial, scene.page, args)
      const served = outcome.isServed && !mayServe ? ['is not refused'] : []
      const found = [...served, ...accident(outcome), ...leaks(outcome, scene)]
      if (found.length) return [`the ${part}, with a stranger's at ${place} of ${brief(args)}`, ...found]
      if (!outcome.deeds.length && !(outcome.isServed && trial.kind === 'methods')) continue
      scene.page.close()
      scene = await enter(await setScene(trial, sample, part))
    }
    const forbidden = sample.never && (await attempt(trial, scene.page, await sample.never(scene.own)))
    if (forbidden?.isServed || forbidden?.deeds.length) return [`the ${part}, with what is never his: is not refused`]
    const outcome = await attempt(trial, scene.page, scene.args)
    const failed = outcome.isServed ? [] : [outcome.reason ? `is refused: ${outcome.reason}` : 'receives nothing']
    const found = [...failed, ...leaks(outcome, scene), ...accident(forbidden ?? outcome)]
    if (trial.kind === 'publications') {
      found.push(...(await stillGiven(trial, scene, outcome)), ...(await foreignIdsSent(trial, scene)))
    }
    return found.map((fault) => `the rightful ${part}: ${fault}`)
  } finally {
    scene.page.close()
  }
}

type Given = [collection: ServerCollection, document: { _id: string; meta?: { type?: string } }]
const documentsIn = ({ told }: Outcome) =>
  (JSON.parse(told) as object[]).flatMap((given) => Object.entries(given) as Given[])

const removable: ServerCollection[] = [
  'calEvents', 'calEventsProf', 'liveSessions', 'exercises', 'workouts', 'programs', 'nutritionPlans', 'food',
  'recipes', 'videoSessions', 'filesForClients', 'addons', 'messages',
]

/** Finds documents that are still sent although they are marked as removed. */
async function stillGiven(trial: Trial, scene: Entered, before: Outcome): Promise<string[]> {
  const { own: { db }, sample, page, args } = scene
  const given = documentsIn(before).filter(([collection]) => removable.includes(collection))
  if (!given.length || sample.outlives) return []
  const mark = async (removed: boolean) => {
    for (const [collection, { _id }] of given) {
      await db[collection].update(_id, (stored: object) => void Object.assign(stored, { removed }))
    }
  }
  await mark(true)
  const after = documentsIn(await attempt(trial, page, args))
  await mark(false)
  return after.filter(([collection]) => removable.includes(collection))
    .map(([collection, { _id }]) => `receives ${_id} of ${collection}, which is removed`)
}

/** Finds documents of strangers that are sent because the caller's records name them: he can write any id there. */
async function foreignIdsSent(trial: Trial, { own, strangers: [foreign], args, page }: Entered): Promise<string[]> {
  const storedFor = (people?: Own) => (people ? [...people.stored, ...people.team.stored] : [])
  const theirs = storedFor(foreign).map(([, id]) => id)
  const names = storedFor(own).map(([, id], index) => [id, theirs[index] ?? id] as const)
  const records: Own['stored'] = [
    ['clients', own.client.id], ['professionals', own.owner.id], ['professionals', own.collaborator.id],
  ]
  for (const [collection, id] of [...storedFor(own), ...records]) {
    await own.db[collection].update(id, (document: object) => {
      const rename = (text: string, [name, other]: readonly [string, string]) =>
        text.replaceAll(`"${name}"`, `"${other}"`)
      Object.assign(document, JSON.parse(names.reduce(rename, JSON.stringify(document))))
    })
  }
  return documentsIn(await attempt(trial, page, args))
    // Logos are for everybody.
    .filter(([, { _id, meta }]) => theirs.includes(_id) && meta?.type !== 'logo')
    .map(([, { _id }]) => `receives ${_id}, because a record of his names it`)
}

async function pageOf({ server }: Trial, own: Own, part: Part): Promise<TestPage> {
  const page = testPage(server)
  const isIn = part === 'visitor' || (await page.call('resume', own[part].accountId, ownToken))
  if (!isIn) throw new Error(`The ${part} cannot sign in`)
  return page
}

async function attempt(trial: Trial, page: TestPage, args: readonly unknown[]): Promise<Outcome> {
  trial.deeds()
  if (trial.kind === 'publications') {
    const documents = await received(page, trial.name, args)
    return { isServed: documents.length > 0, told: JSON.stringify(documents), deeds: trial.deeds() }
  }
  try {
    const answer = await page.connection.call(trial.name, args)
    // Background work after the answer belongs to this call, too.
    await trial.server.services.background.finish()
    // The call may have signed the page in as somebody else.
    return { isServed: true, told: JSON.stringify([answer, await received(page, 'account', [])]), deeds: trial.deeds() }
  } catch (error) {
    if (!(error instanceof CallError)) throw error
    return { isServed: false, reason: error.reason, told: error.reason, deeds: trial.deeds() }
  }
}

async function received({ connection, cache }: TestPage, name: string, args: readonly unknown[]): Promise<object[]> {
  const close = await new Promise<() => void>((resolve) => {
    const end = connection.open(name, args, () => resolve(end))
  })
  const documents = collectionNames.flatMap((collection) =>
    cache.collection(collection as CollectionName).find().map((document) => ({ [collection]: document })))
  close()
  return documents
}

const accident = ({ reason = '' }: Outcome) => (accidents.test(reason) ? [`fails by accident: ${reason}`] : [])

/** Finds what was revealed about the strangers, and what was done to them or their data. */
function leaks({ told, deeds }: Outcome, { strangers, sample: { open, writes = [] } }: Scene): string[] {
  const unasked = deeds.filter(({ collection }) => !open || (collection && !writes.includes(collection)))
  return strangers.flatMap(({ tag, secret }) => [
    ...around(told, open ? secret : tag).map((words) => `learns ${words}`),
    ...unasked.flatMap(({ what, text }) => around(text, tag).map((words) => `${what}, which holds ${words}`)),
  ])
}

/** Returns the text around the mark, or nothing if it does not occur. */
function around(text: string, mark: string): string[] {
  const at = text.toLowerCase().indexOf(mark)
  return at < 0 ? [] : [`…${text.slice(Math.max(0, at - 50), at + 70)}…`]
}

const brief = (args: readonly unknown[]) => JSON.stringify(args).replace(/(?<=^.{120}).+/, '…')
