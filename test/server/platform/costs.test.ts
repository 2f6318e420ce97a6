import { afterAll, expect, it, vi } from 'vitest'
import { methods } from '@/server/declarations'
import { expectNoTransaction } from '@/server/platform/database/openTransaction'
import { createPeople, ownToken, type Part } from '../rights/people'
import type { Sample, SamplesFile } from '../rights/sample'
import { testPage, testServer } from '../support'

/**
 * Tests that everything that stores, mails, rings phones or costs money has a limit. Each method is called with its
 * samples, and what it does tells which limits it has to count.
 */

vi.mock('@/server/platform/database/openTransaction', { spy: true })

/** The limits that `usage.ts` counts for every method. */
const common: Record<string, string> = {
  'stores': 'calls that write',
  'rings': 'notices of one sender to a person',
  'mail': 'mails of a team',
  'the payment service': 'questions to a service',
}
/** Work for which a method needs a limit of its own, or a reason why not. */
const others = ['hash', 'fetch']
const reasons: Record<string, Record<string, string>> = {
  resetPassword: { hash: 'Only people with the link of a mail get that far' },
}

const files = Object.values(import.meta.glob<SamplesFile>('../*/samples.ts', { eager: true }))
// No mail server, since a mail that is sent again would count as something that the call stores.
const environment: Record<string, string> = { MAIL_URL: '' }
for (const file of files) Object.assign(environment, await file.environment?.())
const server = await testServer(environment)
afterAll(() => server.close())
const { services } = server

const costs = new Set<string>()
const counted = new Set<string>()
const { limits, changes, push } = services

/** Returns the function, but calls `heard` before it each time. */
function listen<Args extends unknown[], R>(work: (...args: Args) => R, heard: (...args: NoInfer<Args>) => unknown) {
  return (...args: Args): R => {
    heard(...args)
    return work(...args)
  }
}
const count = (...uses: Parameters<typeof limits.add>) => uses.forEach(({ name }) => counted.add(name))
limits.add = listen(limits.add.bind(limits), count)
limits.check = listen(limits.check.bind(limits), count)
changes.publish = listen(changes.publish.bind(changes), () => costs.add('stores'))
push.send = () => void costs.add('rings')
// Requests to the payment service are counted separately.
const isElsewhere = (address: unknown) => !String(address).startsWith(environment.STRIPE_ADDRESS!)
globalThis.fetch = listen(globalThis.fetch, (...[address]) => isElsewhere(address) && costs.add('fetch'))

const parts: Partial<Record<Sample['by'], Part>> = { member: 'client', trainer: 'owner' }

async function watch(name: string, sample: Sample): Promise<void> {
  const part = parts[sample.by] ?? (sample.by as Part)
  const { own } = await createPeople(services, part)
  await sample.given?.(own)
  const args = (await sample.args?.(own)) ?? []
  const page = testPage(server)
  if (part !== 'visitor') await page.call('resume', own[part].accountId, ownToken)
  await sample.before?.(page, own)
  await services.background.finish()
  for (const known of [costs, counted]) known.clear()
  vi.mocked(expectNoTransaction).mockClear()
  await page.connection.call(name, args)
  await services.background.finish()
  for (const [what] of vi.mocked(expectNoTransaction).mock.calls) costs.add(what)
  page.close()
}

/** Returns what the last call has done without counting it. */
function uncounted(): string[] {
  const isOwn = (name: string) => !Object.values(common).includes(name) && !/^(written by|teams|invalid data)/.test(name)
  const hasOwn = [...counted].some(isOwn)
  return [...costs].filter((cost) => (others.includes(cost) ? !hasOwn : common[cost] && !counted.has(common[cost])))
}

it.each(Object.keys(methods))('%s has a limit for everything that it costs', async (name) => {
  for (const sample of files.flatMap((file) => file.methods?.[name] ?? [])) {
    await watch(name, sample)
    expect(uncounted()).toEqual(Object.keys(reasons[name] ?? {}))
  }
})
