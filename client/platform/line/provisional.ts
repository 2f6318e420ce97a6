import type { Body, ServerOperations } from '@/both/body'
import type { Trainee, Trainer } from '@/both/caller'
import { randomId } from '../randomId'
import type { Cache } from './cache'
import type { Connection, Login } from './connection'

type AnyBody = (body: Body<Trainer | Trainee>, ...args: readonly unknown[]) => Promise<unknown>

/** The bodies that run on the server and at once on the page, by the name of their method. */
const bodies = new Map(
  Object.values(import.meta.glob<Record<string, AnyBody>>('/both/*/bodies.ts', { eager: true, import: 'bodies' }))
    .flatMap((ofArea) => Object.entries(ofArea)),
)

interface Page {
  cache: Cache
  connection: Connection
  login(): Login | undefined
}

const leftToServer: ServerOperations = {
  NtfGeneric() {},
  recalculateComplianceClient() {},
  insertRecentTask() {},
}

/** Calls a method of the server. What a shared body writes shows at once, until the server has answered. */
export async function callAtOnce(page: Page, name: string, args: readonly unknown[]): Promise<unknown> {
  const seed = randomId()
  const end = tryAtOnce(page, name, args, seed)
  try {
    return await page.connection.call(name, args, seed)
  } finally {
    end()
  }
}

/** Runs the body of a shared method on the cache. What it writes shows until the returned function is called. */
function tryAtOnce({ cache, login }: Page, name: string, args: readonly unknown[], seed: string): () => void {
  const body = bodies.get(name)
  const caller = body && ownCaller(cache, login()?.accountId)
  if (!caller) return () => {}
  let count = 0
  const newId = () => `${seed}${count++ || ''}`
  const { db, end } = cache.provisional(newId)
  // The server decides; whatever the page cannot do for lack of documents is no failure.
  body({ db, caller, newId, server: leftToServer, isProvisional: true }, ...args).catch(() => {})
  return end
}

/** The caller as the server will see him, as far as the cache tells. */
function ownCaller(cache: Cache, accountId: string | undefined): Trainer | Trainee | undefined {
  if (!accountId) return undefined
  const roles = cache.collection('accounts').get(accountId)?.roles ?? []
  const role = (['professional', 'collaborator'] as const).find((trainerRole) => roles.includes(trainerRole))
  if (role) {
    const own = cache.collection('professionals').findOne(({ userId }) => userId === accountId)
    const teamId = role === 'professional' ? own?._id : own?.subscriptionData?.teamProfessional
    return own && teamId ? { kind: 'trainer', accountId, role, trainerId: own._id, teamId } : undefined
  }
  const own = cache.collection('clients').findOne(({ userId }) => userId === accountId)
  const teamId = own?.subscriptionData?.professionalId
  if (!own || !teamId) return undefined
  return { kind: 'client', accountId, clientId: own._id, teamId, trainerIds: own.subscriptionData.collaboratorId ?? [] }
}
