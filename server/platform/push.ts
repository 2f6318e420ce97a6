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
  /** Hours for which the notice is true. Later it reaches no phone. Without this, the service tries for days. */
  hours?: number
  /** True for a notice to many people, which waits until all notices to single people were sent. */
  isOneOfMany?: boolean
}

/** Sends push notices to phones, by their push ids, in the background. */
export interface PushSender {
  send(players: string[], notice: PushNotice): void
}

const service = 'https://api.onesignal.com/notifications'

/** Characters. Phones get no notices over 4 KB, and show fewer lines than this has. */
const longest = 500
const brief = (text: string) => (text.length > longest ? `${text.slice(0, longest).toWellFormed()}…` : text)

/** Opens the push service of the settings. Without one, phones get no notices. */
export function openPush(settings: Pick<Settings, 'PUSH_APP_ID' | 'PUSH_KEY'>, address = service): PushSender {
  const { PUSH_APP_ID, PUSH_KEY } = settings
  if (!PUSH_APP_ID || !PUSH_KEY) return { send() {} }
  const semaphore = new Semaphore(ofAll.notices)

  async function post(players: string[], { heading, text, route }: PushNotice, end?: number): Promise<void> {
    // The notice may have waited for long, as after an outage of the service.
    const left = end && Math.round((end - Date.now()) / 1000)
    if (left && left < 0) return
    const answer = await fetchOutside(address, {
      method: 'POST',
      headers: { 'authorization': `Key ${PUSH_KEY}`, 'content-type': 'application/json' },
      body: JSON.stringify({
        app_id: PUSH_APP_ID,
        include_subscription_ids: players,
        // The service requires an English text, which it also uses for all other languages.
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
