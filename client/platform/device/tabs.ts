import { randomId } from '../randomId'

/**
 * What a tab keeps on the device until it is sent bears the tab's name. The tab holds a lock by that name, which the
 * browser takes from it at its end, however that comes: then one of the others sends what is left.
 */
const own = randomId()
const known = new Set<string>()
const heirs = new Set<(tab: string) => Promise<void>>()
const others = channelTo('tabs')

let held: Promise<void> | undefined

/** To the browser's other tabs. Firefox refuses it where cookies are blocked. */
export function channelTo(name: string): BroadcastChannel | undefined {
  try {
    return new BroadcastChannel(name)
  } catch (error) {
    console.warn('The tabs cannot hear of each other', error)
    return undefined
  }
}

/** For what is about to be kept. The open tabs hear of it; one that opens later looks at all that there is. */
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
  if (!known.has(tab)) void succeed(tab).catch(console.warn)
  known.add(tab)
})

async function succeed(tab: string): Promise<void> {
  // All hear of the end at once, so that nobody waits for one that sleeps.
  await navigator.locks.request(tab, { mode: 'shared' }, () => {})
  await navigator.locks.request(`after ${tab}`, () => Promise.all([...heirs].map((send) => send(tab))))
}

/** `send` settles when nothing of that tab is left: should this one end before, the next is told. */
export const onTabGone = (send: (tab: string) => Promise<void>): void => void heirs.add(send)
