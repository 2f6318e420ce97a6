import { setTimeout as pause } from 'node:timers/promises'
import { Refusal } from '@/both/platform/caller'
import { KeyedLock } from '@/server/platform/keyedLock'
import type { Settings } from '@/server/platform/settings'

/** Sends contacts to the email marketing service. */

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

/** Milliseconds between two requests. The service accepts five a second for each account. */
const gap = 200
const timeout = 15_000
const mostTries = 6
const longestWait = 300_000
/** Milliseconds. A run has to end before the next night, when those of all accounts begin together. */
const longestRun = 20 * 3_600_000

const wrongAddress = 'Escribe la URL de tu cuenta de ActiveCampaign, como https://tu-cuenta.api-us1.com'
const wrongKey = 'ActiveCampaign no acepta tu clave. Elimina la integración y vuelve a guardarla con la clave correcta.'
const noAccount = 'ActiveCampaign no reconoce la URL de tu cuenta. Elimina la integración y vuelve a guardarla.'
const silent = 'ActiveCampaign no responde. Inténtalo de nuevo más tarde.'
const crowded = 'ActiveCampaign no admite más datos por ahora. Inténtalo de nuevo más tarde.'

/** Refuses an address outside the service, which would get clients' data. In the setting, `*` is an account's name. */
export function expectAddress({ ACTIVECAMPAIGN_HOSTS }: Pick<Settings, 'ACTIVECAMPAIGN_HOSTS'>, address: string): void {
  const anyAccount = address.replace(/^(https:\/\/)[a-z\d-]+\./, '$1*.')
  const isAllowed = ACTIVECAMPAIGN_HOSTS.split(' ').includes(anyAccount) && !address.includes('*')
  if (!isAllowed) throw new Refusal(wrongAddress)
}

/** Makes the runs of an account wait for each other, since the service limits their requests together. */
const runs = new KeyedLock()

/** Creates or updates the contacts. Returns those that the service declines. Any other failure ends the run. */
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
    // The original error may contain the key.
    throw new Refusal(silent)
  }
}

/** Returns the milliseconds to wait. `Retry-After` holds seconds, or a date. */
function waitOf(retryAfter: string): number {
  const wait = /^\d+$/.test(retryAfter) ? Number(retryAfter) * 1000 : Date.parse(retryAfter) - Date.now()
  return Number.isNaN(wait) ? 1000 : Math.max(wait, 0)
}
