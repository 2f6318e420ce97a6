import type { Sets } from '@/both/platform/protocol'
import type { Publications } from '@/server/declarations'
import { forget, keep, kept, keptFeed } from '../device/database'
import { cache, currentLogin } from './page'

/**
 * Subscriptions whose content is stored on a client's device, so that her screens open before there is a connection.
 * What needs a connection anyway, such as booking, is left out. Nothing of a trainer's is stored, since it is about his
 * clients.
 */
const keptPublications = new Set<string>([
  'account', 'clientProfileByUserIdBasic', 'singleProfessionalForClient', 'singleCollaboratorForClient',
  'defaultLogo', 'allProfileImages', 'profLogo',
  'calEvents', 'exercisesClient', 'workoutsClient', 'getCalWorkout', 'allExercisesImages',
  'recipesClient', 'allRecipesImages', 'clientProfileByUserIdNutri', 'clientProfileByUserIdEvolution',
  'clientBodyPhotos',
  'allConversationsClients', 'allMessagesOfId', 'allVoiceNotes',
] satisfies (keyof Publications)[])

interface Feed {
  sets: Sets
  /** The time at which the content was last stored, as happens whenever it is opened with a connection. */
  at: number
}

const month = 30 * 86_400_000

/** True for an instant, such as the beginning of a list. Keys leave it out, since tomorrow the list has another one. */
const isInstant = (value: unknown) => typeof value === 'string' && /^\d{4}-\d\d-\d\dT[\d:.]+Z$/.test(value)

/** True for lists, such as the ids of this week's events. They differ tomorrow, so their documents are not stored. */
const isList = (value: unknown) => Array.isArray(value) && value.length > 1

const keyOf = (name: string, args: readonly unknown[]) =>
  `${currentLogin()?.accountId} ${name} ${JSON.stringify(args.filter((value) => !isInstant(value)))}`

/** The open subscriptions whose content is stored, with their names and arguments. */
const opened = new Map<number, Parameters<typeof keyOf>>()
/** Subscriptions with changes that are not stored yet. */
const changed = new Set<number>()
let writing: ReturnType<typeof setTimeout> | undefined

/** Lists that the server has written into the page for visitors, since search engines do not connect. */
const brought = JSON.parse(document.getElementById('lists')?.textContent ?? '{}') as Record<string, Sets>
const nothing = () => {}

/** Connects a subscription with its content on the device. `undefined` if that is not stored. */
export function onDevice(name: string, args: readonly unknown[], shown: () => void) {
  const sets = currentLogin() ? undefined : brought[JSON.stringify([name, args])]
  if (sets) return { shown, earlier: Promise.resolve(sets), begin: nothing, keep: nothing, end: nothing }
  if (!keptPublications.has(name) || args.some(isList)) return undefined
  let subscription = 0
  return {
    shown,
    earlier: currentLogin()
      ? keptFeed<Feed>(keyOf(name, args)).then((feed) => feed?.sets)
      : Promise.resolve(undefined),
    begin(id: number) {
      cache.onChange ??= keepSoon
      opened.set((subscription = id), [name, args])
    },
    keep() {
      changed.add(subscription)
      keepFeeds()
    },
    end() {
      keepFeeds()
      opened.delete(subscription)
      changed.delete(subscription)
    },
  }
}

function keepSoon(subscription: number): void {
  if (!opened.has(subscription)) return
  changed.add(subscription)
  writing ??= setTimeout(() => {
    writing = undefined
    keepFeeds()
  }, 1000)
}

/** Stores all changes. During a sign-in they wait, since the account is not known yet. */
export function keepFeeds(): void {
  const roles = cache.collection('accounts').get(currentLogin()?.accountId)?.roles ?? []
  if (!roles.length || roles.some((role) => role !== 'client')) return
  for (const subscription of changed) {
    const feed: Feed = { sets: cache.contentOf(subscription), at: Date.now() }
    void keep('feeds', keyOf(...opened.get(subscription)!), feed)
  }
  changed.clear()
}

/** Deletes the content of other accounts, and what nobody has opened for a month. */
export async function tidyFeeds(): Promise<void> {
  const own = `${currentLogin()?.accountId} `
  for (const [key, { at }] of await kept<Feed>('feeds')) {
    if (!key.startsWith(own) || at < Date.now() - month) await keep('feeds', key, undefined)
  }
}

export function forgetFeeds(): void {
  void forget('feeds')
}
