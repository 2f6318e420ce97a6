import { randomId } from '../randomId'

/**
 * Notices when another tab is closed, so that this one can send its unsent calls and photos. They are stored with the
 * id of their tab, which holds a Web Lock of that name. The browser releases the lock however the tab ends.
 */
const own = randomId()
const known = new Set<string>()
const tabEndCallbacks = new Set<(tab: string) => Promise<void>>()
const others = channelTo('tabs')

let held: Promise<void> | undefined

/** Opens a channel to the browser's other tabs. Firefox refuses it where cookies are blocked. */
export function channelTo(name: string): BroadcastChannel | undefined {
  try {
    return new BroadcastChannel(name)
  } catch (error) {
    console.warn('The tabs cannot hear of each other', error)
    return undefined
  }
}

/**
 * Returns this tab's id, for an entry that is about to be stored. The other open tabs are told to watch its lock. A tab
 * that opens later reads all entries anyway.
 */
export function ownTab(): string {
  held ??= new Promise((resolve) => {
    navigator.locks?.request(own, () => {
      resolve()
      return new Promise(() => {})
    }).catch(console.warn)
  })
  void held.then(() => others?.postMessage(own))
  return own
}

others?.addEventListener('message', ({ data: tab }: MessageEvent<string>) => {
  if (!known.has(tab)) void watchTab(tab).catch(console.warn)
  known.add(tab)
})

async function watchTab(tab: string): Promise<void> {
  // A shared lock, which all tabs get at the same time, so that none has to wait for one that is asleep.
  await navigator.locks.request(tab, { mode: 'shared' }, () => {})
  await navigator.locks.request(`after ${tab}`, () => Promise.all([...tabEndCallbacks].map((send) => send(tab))))
}

/**
 * Adds a callback for the end of another tab. `send` must only settle when nothing of that tab is left to send: if this
 * tab ends earlier, the next one is called.
 */
export const onTabGone = (send: (tab: string) => Promise<void>): void => void tabEndCallbacks.add(send)
