import { forget, keep, kept } from '../device/database'
import type { Sets } from './cache'
import { cache, currentLogin } from './page'

/**
 * What subscriptions have given of a client's own is kept on his device, so that the next opening draws it before there
 * is a line. Only what stands here is kept, and nothing of a trainer's, whose chats are his clients'.
 */
const keptPublications: readonly string[] = [
  'account', 'clientProfileByUserIdBasic', 'singleProfessionalForClient', 'singleCollaboratorForClient',
  'defaultLogo', 'allProfileImages', 'profLogo',
  'calEvents', 'exercisesClient', 'workoutsClient', 'getCalWorkout', 'allExercisesImages',
  'recipesClient', 'allRecipesImages', 'clientProfileByUserIdNutri',
  'allConversationsClients', 'allMessagesOfId',
]

/** From when on a list begins is another instant tomorrow, and the list the same. */
const isInstant = (value: unknown) => typeof value === 'string' && /^\d{4}-\d\d-\d\dT[\d:.]+Z$/.test(value)

const keyOf = (name: string, args: readonly unknown[]) =>
  `${currentLogin()?.accountId} ${name} ${JSON.stringify(args.filter((value) => !isInstant(value)))}`

let earlier: Promise<Map<string, Sets>> | undefined

/** The subscriptions whose content is kept. */
const keys = new Map<number, Parameters<typeof keyOf>>()
const changed = new Set<number>()
let writing: ReturnType<typeof setTimeout> | undefined

/** Nothing for a publication that is not kept, and for visitors. */
export function onDevice(name: string, args: readonly unknown[], shown: () => void) {
  if (!keptPublications.includes(name)) return undefined
  let subscription = 0
  return {
    shown,
    earlier: (earlier ??= currentLogin() ? kept<Sets>('feeds') : Promise.resolve(new Map()))
      .then((feeds) => feeds.get(keyOf(name, args))),
    begin(id: number) {
      cache.heard ??= keepSoon
      keys.set((subscription = id), [name, args])
    },
    keep() {
      changed.add(subscription)
      write(subscription)
    },
    end() {
      write(subscription)
      keys.delete(subscription)
    },
  }
}

function keepSoon(subscription: number): void {
  if (!keys.has(subscription)) return
  changed.add(subscription)
  writing ??= setTimeout(() => {
    writing = undefined
    changed.forEach(write)
  }, 1000)
}

function write(subscription: number): void {
  const opened = keys.get(subscription)
  const isClients = cache.collection('accounts').get(currentLogin()?.accountId)?.roles.includes('client')
  if (!changed.delete(subscription) || !opened || !isClients) return
  void keep('feeds', keyOf(...opened), cache.given(subscription))
}

export function forgetFeeds(): void {
  void forget('feeds')
}
