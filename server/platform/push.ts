import type { NoticeRoute } from '@/both/platform/notices'
import { ofAll } from './limits/concurrency'
import { fetchOutside } from './outside'
import { report } from './report'
import { Semaphore } from './semaphore'
import type { Settings } from './settings'

export interface PushNotice {
  heading: string
  text: string
  /** The name of the page's route that opens when the notice is tapped. */
  route: NoticeRoute
  /** For how long it is true. A phone that is off for longer never rings for it; else the service tries for days. */
  hours?: number
  /** It waits until nobody has anything to say to a single person. */
  isOneOfMany?: boolean
}

/** Rings phones, named by their push ids. Nobody waits for it. */
export interface PushSender {
  send(players: string[], notice: PushNotice): void
}

const service = 'https://api.onesignal.com/notifications'

/** Phones are sent 4 KB at most, and would not ring for more. They show fewer lines than this has. */
const longest = 500
const brief = (text: string) => (text.length > longest ? `${text.slice(0, longest).toWellFormed()}…` : text)

/** Sends by the push service of the settings; without one phones stay silent. */
export function openPush(settings: Pick<Settings, 'PUSH_APP_ID' | 'PUSH_KEY'>, address = service): PushSender {
  const { PUSH_APP_ID, PUSH_KEY } = settings
  if (!PUSH_APP_ID || !PUSH_KEY) return { send() {} }
  const semaphore = new Semaphore(ofAll.notices)

  async function post(players: string[], { heading, text, route }: PushNotice, end?: number): Promise<void> {
    // After an outage of the service it may have waited for long.
    const left = end && Math.round((end - Date.now()) / 1000)
    if (left && left < 0) return
    const answer = await fetchOutside(address, {
      method: 'POST',
      headers: { 'authorization': `Key ${PUSH_KEY}`, 'content-type': 'application/json' },
      body: JSON.stringify({
        app_id: PUSH_APP_ID,
        include_subscription_ids: players,
        // The service wants an English text; other languages fall back to it.
        headings: { en: brief(heading) },
        contents: { en: brief(text) },
        data: { flowrouter: { route } },
        ttl: left,
      }),
      signal: AbortSignal.timeout(20_000),
    })
    if (!answer.ok) throw new Error(`${answer.status} ${await answer.text()}`)
  }

  return {
    send(players, notice) {
      const priority = notice.isOneOfMany ? 'last' : 'usual'
      const end = notice.hours && Date.now() + notice.hours * 3_600_000
      semaphore.run(() => post(players, notice, end), priority).catch((error: unknown) => report('Notificación', error))
    },
  }
}
