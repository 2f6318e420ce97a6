import type { Sets } from '@/both/platform/protocol'
import type { Publications } from '@/server/declarations'
import { forget, keep, kept, keptFeed } from '../device/database'
import { cache, currentLogin } from './page'

/**
 * What subscriptions have given of a client's own is kept on their device, so that the next opening draws it before
 * there is a connection. Only what stands here is kept, and nothing of a trainer's, whose chats are their clients'.
 * Whatever needs a connection to be of use, as booking does, is better without.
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
  /** When it was last written: whatever is opened with a connection is. */
  at: number
}

const month = 30 * 86_400_000

/** From when on a list begins is another instant tomorrow, and the list the same. */
const isInstant = (value: unknown) => typeof value === 'string' && /^\d{4}-\d\d-\d\dT[\d:.]+Z$/.test(value)

/** Such as the events of a stretch of the agenda: tomorrow they are others, and nobody would ask for these again. */
const isList = (value: unknown) => Array.isArray(value) && value.length > 1

const keyOf = (name: string, args: readonly unknown[]) =>
  `${currentLogin()?.accountId} ${name} ${JSON.stringify(args.filter((value) => !isInstant(value)))}`

/** The open subscriptions whose content is kept. */
const opened = new Map<number, Parameters<typeof keyOf>>()
/** Those that the device lacks in their present form. */
const changed = new Set<number>()
let writing: ReturnType<typeof setTimeout> | undefined

/** What the server has written into the page for visitors: search engines have no connection to get it by. */
const brought = JSON.parse(document.getElementById('lists')?.textContent ?? '{}') as Record<string, Sets>
const nothing = () => {}

/** Nothing for a publication that is not kept. */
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
      cache.heard ??= keepSoon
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

/** Writes what has changed. At a sign-in it comes before the login is there, and waits for that. */
export function keepFeeds(): void {
  const roles = cache.collection('accounts').get(currentLogin()?.accountId)?.roles ?? []
  if (!roles.length || roles.some((role) => role !== 'client')) return
  for (const subscription of changed) {
    const feed: Feed = { sets: cache.given(subscription), at: Date.now() }
    void keep('feeds', keyOf(...opened.get(subscription)!), feed)
  }
  changed.clear()
}

/** Takes away what belongs to another account, and what nobody has opened for a month. */
export async function tidyFeeds(): Promise<void> {
  const own = `${currentLogin()?.accountId} `
  for (const [key, { at }] of await kept<Feed>('feeds')) {
    if (!key.startsWith(own) || at < Date.now() - month) await keep('feeds', key, undefined)
  }
}

export function forgetFeeds(): void {
  void forget('feeds')
}
