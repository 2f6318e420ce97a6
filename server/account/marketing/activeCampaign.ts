import { setTimeout as pause } from 'node:timers/promises'
import { Refusal } from '@/both/platform/caller'
import { KeyedLock } from '@/server/platform/keyedLock'
import type { Settings } from '@/server/platform/settings'

/** The e-mail-marketing service, as far as Korvana speaks to it. */

interface MarketingAccount {
  /** Scheme and host. */
  address: string
  key: string
}

export interface Contact {
  email: string
  firstName?: string
  lastName?: string
}

/** The service takes five requests a second of each account. */
const gap = 200
const timeout = 15_000
const mostTries = 6
const longestWait = 300_000
/** Until the next night, when all accounts begin together, each has to be done. */
const longestRun = 20 * 3_600_000

const wrongAddress = 'Escribe la URL de tu cuenta de ActiveCampaign, como https://tu-cuenta.api-us1.com'
const wrongKey = 'ActiveCampaign no acepta tu clave. Elimina la integración y vuelve a guardarla con la clave correcta.'
const noAccount = 'ActiveCampaign no reconoce la URL de tu cuenta. Elimina la integración y vuelve a guardarla.'
const silent = 'ActiveCampaign no responde. Inténtalo de nuevo más tarde.'
const crowded = 'ActiveCampaign no admite más datos por ahora. Inténtalo de nuevo más tarde.'

/** Clients' data goes to this address: only to the service itself. A `*` in the setting is an account's name. */
export function expectAddress({ ACTIVECAMPAIGN_HOSTS }: Pick<Settings, 'ACTIVECAMPAIGN_HOSTS'>, address: string): void {
  const anyAccount = address.replace(/^(https:\/\/)[a-z\d-]+\./, '$1*.')
  const isAllowed = ACTIVECAMPAIGN_HOSTS.split(' ').includes(anyAccount) && !address.includes('*')
  if (!isAllowed) throw new Refusal(wrongAddress)
}

/** The runs of an account take turns, so that together they keep the pace too. */
const runs = new KeyedLock()

/** Creates or renews the contacts. Gives those that the service will not have; any other failure ends the run. */
export function syncContacts(
  account: MarketingAccount, contacts: Contact[], closing: AbortSignal,
): Promise<Contact[]> {
  const end = performance.now() + longestRun
  return runs.run([account.address], async () => {
    const declined: Contact[] = []
    for (const contact of contacts) {
      if (performance.now() > end) throw new Refusal(crowded)
      if (!(await syncContact(account, contact, closing))) declined.push(contact)
    }
    return declined
  })
}

async function syncContact(account: MarketingAccount, contact: Contact, closing: AbortSignal): Promise<boolean> {
  for (let tries = 0; tries < mostTries; tries++) {
    closing.throwIfAborted()
    const { ok, status, headers } = await post(account, contact)
    await pause(gap)
    if (ok || status === 422) return ok
    if (status === 401 || status === 403) throw new Refusal(wrongKey)
    if (status !== 429) throw new Refusal(status < 500 ? noAccount : silent)
    const wait = waitOf(headers.get('retry-after') ?? '')
    if (wait > longestWait) break
    await pause(wait, undefined, { signal: closing }).catch(() => {})
  }
  throw new Refusal(crowded)
}

async function post({ address, key }: MarketingAccount, contact: Contact): Promise<Response> {
  try {
    const answer = await fetch(`${address}/api/3/contact/sync`, {
      method: 'POST',
      headers: { 'Api-Token': key, 'content-type': 'application/json' },
      body: JSON.stringify({ contact }),
      redirect: 'manual',
      signal: AbortSignal.timeout(timeout),
    })
    await answer.body?.cancel()
    return answer
  } catch {
    // The error itself may quote the key.
    throw new Refusal(silent)
  }
}

/** `Retry-After` holds seconds, or a date. */
function waitOf(retryAfter: string): number {
  const wait = /^\d+$/.test(retryAfter) ? Number(retryAfter) * 1000 : Date.parse(retryAfter) - Date.now()
  return Number.isNaN(wait) ? 1000 : Math.max(wait, 0)
}
