import { once } from 'node:events'
import { setTimeout as pause } from 'node:timers/promises'
import { afterAll, afterEach, describe, expect, it, vi } from 'vitest'
import WebSocket from 'ws'
import { z } from 'zod'
import { Refusal } from '@/both/platform/caller'
import { outcomeUnknown } from '@/both/platform/protocol'
import type { Lead } from '@/collections/guests'
import type { SubscriptionPlan } from '@/collections/payments'
import { hashPassword } from '@/server/account/passwords'
import { methods } from '@/server/declarations'
import { Change } from '@/server/platform/database/documents/changes'
import { Planned, type PlannedWrite, rowsOf } from '@/server/platform/database/documents/planned'
import { DatabaseLost } from '@/server/platform/database/engines/database'
import { Duplicate } from '@/server/platform/database/store'
import { type Context, method, publication } from '@/server/platform/declare'
import { query } from '@/server/platform/live/liveQuery'
import { transaction } from '@/server/platform/transaction'
import { noise } from '../load'
import { memberPassword, startTestServer, testMember, type TestPage, testPage, unique } from '../support'

/** The work of a method in a test. The documents are leads, whose `name` is a counter. */
type Work = (context: Context) => unknown
const works = new Map<string, Work>()
const declarations = {
  methods: {
    ...methods,
    work: method('anyone', [z.string()], (context, name) => works.get(name)!(context)),
    unordered: method('anyone', [z.string()], (context, name) => works.get(name)!(context), { unordered: true }),
    anew: method('anyone', [z.string()], (context, name) => works.get(name)!(context), { anew: true }),
    fleeting: method('anyone', [z.string()], (context, name) => works.get(name)!(context), { fleeting: true }),
  },
  publications: { lead: publication('anyone', [z.string()], (_, _id) => [query('leads', { _id })]) },
}
const isShared = !!process.env.TEST_DATABASE_URL
const server = await startTestServer({ declarations })
/** A second server if the database can be shared, or the same one. */
const other = isShared ? await startTestServer({ declarations }) : server
const { db, database } = server.services
const [page, otherPage] = [testPage(server), testPage(other)]
afterEach(() => void vi.restoreAllMocks())
afterAll(async () => {
  page.close()
  otherPage.close()
  await Promise.all([...new Set([server, other])].map((each) => each.close()))
})

function call(work: Work, on: TestPage = page, seed = unique('seedofacall'), name = 'work') {
  works.set(seed, work)
  return on.connection.call(name, [seed], seed)
}

const lead = (professionalId = '') => ({ email: '', name: '0', surname: '', professionalId, createdAt: '' })
const counter = async () => (await db.leads.insert(lead()))._id
const countUp = ({ db }: Pick<Context, 'db'>, id: string) =>
  db.leads.update(id, (stored) => void (stored.name = String(Number(stored.name) + 1)))
const countOf = async (id: string, store = db) => Number((await store.leads.get(id))?.name)
const logged = () => vi.spyOn(console, 'error').mockImplementation(() => {})
const no = () => new Refusal('No.')
const refusedNo = { reason: 'No.' }
const notice = { heading: '', text: '', route: 'Chat' } as const

function gate() {
  let open!: () => void
  return { opened: new Promise<void>((resolve) => (open = resolve)), open }
}

/** Returns an array that gets each count of the lead which the server publishes from now on. */
function told(id: string): string[] {
  const names: string[] = []
  const consider = ({ document }: { document?: object }) => void names.push((document as { name: string }).name)
  server.services.changes.watchers('leads').add({ consider, reload() {} }, { _id: id })
  return names
}

function planned(sql: string, row: object): Planned {
  const planned = new Planned()
  planned.add({ sql, row: JSON.stringify(row) })
  return planned
}

/** Runs `act` after the database's next commit, before its answer arrives. */
function afterNextCommit(act: () => Promise<void>): void {
  const { hold } = database
  vi.spyOn(database, 'hold').mockImplementationOnce(async () => {
    const connection = await hold()
    return {
      ...connection,
      query: (sql, values) => connection.query<never>(sql, values).finally(() => sql === 'COMMIT' && act()),
    }
  })
}

describe('A method', () => {
  it('that fails leaves nothing behind, even of writes at the same moment, and notifies nobody', async () => {
    const [one, two] = [await counter(), await counter()]
    const heard = told(one)
    const pushed = vi.spyOn(server.services.push, 'send')
    const followUp = vi.fn<() => void>()
    await expect(call(async (context) => {
      await countUp(context, one)
      context.push.send(['phone'], notice)
      context.afterCommit(followUp)
      context.afterAnswer(followUp)
      const straggler = pause(30).then(() => countUp(context, two))
      await Promise.all([countUp(context, two), context.db.leads.update(one, () => { throw no() }), straggler])
    })).rejects.toMatchObject(refusedNo)
    await pause(80)
    expect([await countOf(one), await countOf(two), heard]).toEqual([0, 0, []])
    expect([pushed.mock.calls, followUp.mock.calls]).toEqual([[], []])
  })

  it.each<[string, (later: Promise<unknown>) => unknown]>([
    ['fails', (later) => Promise.all([later, Promise.reject(no())])],
    ['is done', (later) => void later.catch(() => {})],
  ])('that %s while it is still reading does not block the database', async (_, end) => {
    for (let steps = 0; steps < 30; steps++) {
      await call(async ({ db }) => {
        await db.leads.insert(lead())
        const wait = async () => {
          for (let step = 0; step < steps; step++) await undefined
        }
        await end(wait().then(() => db.leads.count({ name: '' })))
      }).catch(() => {})
    }
    expect(await call(({ lock }) => lock(unique('name')).then(() => 'done'))).toBe('done')
  })

  it('sees its own writes, which nobody else sees before the commit', async () => {
    const id = await counter()
    const [written, end] = [gate(), gate()]
    let own = 0
    const failing = call(async (context) => {
      await Promise.all([countUp(context, id), countUp(context, id)])
      own = await countOf(id, context.db)
      written.open()
      await end.opened
      throw no()
    })
    await written.opened
    const read = countOf(id)
    const subscribed = new Promise<void>((ready) => void otherPage.connection.open('lead', [id], ready))
    await pause(50)
    end.open()
    await expect(failing).rejects.toMatchObject(refusedNo)
    await subscribed
    expect([own, await read, otherPage.cache.collection('leads').get(id)?.name]).toEqual([2, 0, '0'])
  })

  it('can go on after a duplicate value, but not after a statement that has failed', async () => {
    const id = await counter()
    const account = (emailKey: string) => ({ email: '', emailKey, password: '', roles: [], logins: [], createdAt: '' })
    const [first, second] = await Promise.all(['a', 'b'].map((key) => db.accounts.insert(account(unique(key)))))
    const isTaken = (error: unknown) => error instanceof Duplicate
    expect(await call(async (context) => {
      const { accounts } = context.db
      await countUp(context, id)
      return [
        await accounts.insert(account(first!.emailKey)).catch(isTaken),
        await accounts.update(second!._id, (stored) => void (stored.emailKey = first!.emailKey)).catch(isTaken),
      ]
    })).toEqual([true, true])

    logged()
    await expect(call(async (context) => {
      await countUp(context, id)
      await context.database.query('SELECT 1 / 0').catch(() => {})
    })).rejects.toMatchObject({ reason: expect.stringContaining('Algo ha ido mal') })
    expect(await countOf(id)).toBe(1)
  })

  it('keeps its changes if a follow-up fails, and only the changes of that are rolled back', async () => {
    const [id, failed, next] = [await counter(), await counter(), await counter()]
    const errors = logged()
    await call(async (context) => {
      context.afterCommit(() => countUp(context, failed).then(() => Promise.reject(no())))
      context.afterCommit(() => countUp(context, next))
      await countUp(context, id)
    })
    expect([await countOf(id), await countOf(failed), await countOf(next)]).toEqual([1, 0, 1])
    expect(errors).toHaveBeenCalledOnce()
  })

  it('that fails keeps what it has committed early, unless it has said how to undo it', async () => {
    const [kept, undone] = [await counter(), await counter()]
    await expect(call(async (context) => {
      await Promise.all([countUp(context, kept), countUp(context, undone)])
      await context.commit({ undo: () => context.db.leads.remove(undone) })
      await countUp(context, kept)
      throw no()
    })).rejects.toMatchObject(refusedNo)
    expect([await countOf(kept), await db.leads.get(undone)]).toEqual([1, undefined])
  })

  it.each<[string, Work]>([
    ['hash', () => hashPassword('secreto')],
    ['mail', ({ mail }) => mail.send({ to: 'ana@example.com', subject: '', text: '', isFixed: true })],
    ['fetch', () => fetch(server.address)],
    ['another db than that of the context', () => db.leads.count({})],
    ['signIn', ({ connection }) => connection.identity.signIn('nobody', '')],
  ])('must commit before %s', async (what, wait) => {
    const id = await counter()
    const attempt = (commits: boolean) => call(async (context) => {
      await countUp(context, id)
      if (commits) await context.commit()
      return Promise.resolve().then(() => wait(context)).then(() => 'done', (error: Error) => error.message)
    })
    expect([await attempt(false), await attempt(true)]).toEqual([`${what} inside a transaction: commit first`, 'done'])
  })
})

it('A method runs again if somebody else changes what it has read', async () => {
  const id = await counter()
  let runs = 0
  const count = await call(async (context) => {
    const read = await countOf(id, context.db)
    if (!runs++) await countUp({ db: other.services.db }, id)
    await context.db.leads.update(id, (stored) => void (stored.name = String(read + 1)))
    return read + 1
  })
  expect([count, await countOf(id), runs]).toEqual([2, 2, 2])
})

it('A method finds its own changes of a document, whatever it reads in between', async () => {
  const id = await counter()
  const found: (string | undefined)[] = []
  await call(async (context) => {
    const { leads } = context.db
    await leads.get(id)
    await countUp(context, id)
    await leads.count({ _id: id })
    await leads.update(id, (stored) => void found.push(stored.name))
  })
  expect(found).toEqual(['1'])
})

it('A write that changes nothing is skipped', async () => {
  const id = await counter()
  const heard = told(id)
  await db.leads.update(id, (stored) => void Object.assign(stored, { name: '0', plan: undefined }))
  expect([heard, await database.query('SELECT version FROM leads WHERE id = $1', [id])]).toEqual([[], [{ version: 1 }]])
})

it('Changing many documents at once does not undo what somebody else writes meanwhile', async () => {
  const team = unique('team')
  const plan = { id: 'plan', name: '' } as SubscriptionPlan
  const ids: string[] = []
  while (ids.length < 60) ids.push((await db.leads.insert({ ...lead(team), plan }))._id)
  const heard = told(ids[0]!)
  const { hold } = database
  vi.spyOn(database, 'hold').mockImplementationOnce(async () => {
    await countUp({ db: other.services.db }, ids[0]!)
    return hold()
  })
  const changed = await db.leads.updateEach([...ids, 'gone'], (stored) => {
    stored.name += '!'
    stored.surname = 'Ruiz'
    delete stored.plan
  })
  const expected = ids.map((_id, place) => ({ ...lead(team), _id, surname: 'Ruiz', name: place ? '0!' : '1!' }))
  const inOrder = (leads: readonly Lead[]) => leads.toSorted((a, b) => ids.indexOf(a._id) - ids.indexOf(b._id))
  expect(inOrder(changed)).toEqual(expected)
  expect(inOrder(await db.leads.find({ professionalId: team }))).toEqual(expected)
  await expect.poll(() => heard.at(-1)).toBe('1!')
})

it('Large documents are changed in small groups, each in a transaction of its own', async () => {
  const team = unique('team')
  const ids: string[] = []
  for (const length of [700_000, 700_000, 9, 9, 9, 700_000]) {
    ids.push((await db.leads.insert({ ...lead(team), surname: noise(length) }))._id)
  }
  const places = (await db.leads.inGroups([...ids, 'gone'], 3)).map((group) => group.map((id) => ids.indexOf(id)))
  expect(places).toEqual([[0], [1, 2, 3], [4, 5, -1]])
})

it('Changes are published in the order of their versions, however late a commit is answered', async () => {
  const id = await counter()
  const heard = told(id)
  afterNextCommit(() => pause(150))
  await Promise.all([countUp({ db }, id), pause(50).then(() => countUp({ db }, id))])
  expect(heard).toEqual(['1', '2'])
})

it.each<[string, { isAlone: boolean; outage: number }]>([
  ['is not told as a failure', { isAlone: true, outage: 0 }],
  ['undoes nothing', { isAlone: false, outage: 0 }],
  ['is known once the database can be asked', { isAlone: false, outage: 3 }],
])('A commit whose answer the database has lost %s, and its follow-ups run once', async (_, { isAlone, outage }) => {
  const [id, early] = [await counter(), await counter()]
  const pushed = vi.spyOn(server.services.push, 'send')
  const done: string[] = []
  const lose = vi.fn<() => Promise<void>>(() => {
    const asked = vi.spyOn(database, 'query')
    for (let times = 0; times < outage; times++) asked.mockRejectedValueOnce(new DatabaseLost())
    return Promise.reject(new DatabaseLost())
  })
  const { write } = database
  const count = await call(async (context) => {
    if (!isAlone) {
      await countUp(context, early)
      await context.commit({ undo: () => context.db.leads.remove(early) })
    }
    context.push.send(['phone'], notice)
    context.afterCommit(() => void done.push('follow-up'))
    context.afterAnswer(() => void done.push('mail'))
    // A single write of a document that was read before needs no transaction.
    await countOf(id, context.db)
    if (isAlone) vi.spyOn(database, 'write').mockImplementationOnce((planned) => write(planned).then(lose))
    else afterNextCommit(lose)
    return (await countUp(context, id))?.name
  })
  await server.services.background.finish()
  expect([count, await countOf(id), await countOf(early)]).toEqual(['1', 1, isAlone ? 0 : 1])
  expect([lose.mock.calls.length, done, pushed.mock.calls]).toEqual([1, ['follow-up', 'mail'], [[['phone'], notice]]])
})

it.runIf(isShared)('Nothing is undone if the connection is cut while a commit is still running', async () => {
  const [id, early] = [await counter(), await counter()]
  const { hold, query } = database
  const undo = vi.fn<() => void>()
  const count = await call(async (context) => {
    await countUp(context, early)
    await context.commit({ undo })
    vi.spyOn(database, 'hold').mockImplementationOnce(async () => {
      const connection = await hold()
      let isCut = false
      const commit = () => connection.query('COMMIT').finally(connection.release)
      return {
        release() {},
        query(sql, values) {
          if (sql !== 'COMMIT' && !isCut) return connection.query(sql, values)
          if (!isCut) vi.spyOn(database, 'query').mockImplementation((asked, ...given) => {
            const answer = query<never>(asked, ...given)
            // The query about the commit is answered before the commit ends, or waits for it.
            if (asked.includes('FROM calls')) void Promise.race([answer, pause(100)]).then(commit)
            return answer
          })
          isCut = true
          return Promise.reject(new DatabaseLost())
        },
      }
    })
    return (await countUp(context, id))?.name
  })
  expect([count, await countOf(id), undo.mock.calls]).toEqual(['1', 1, []])
})

it.runIf(isShared)('Writes at the same moment share a commit, but not a failure or the wait for a lock', async () => {
  const ids = await Promise.all(Array.from({ length: 10 }, counter))
  const write = (id: string) => database.write(planned(
    `UPDATE leads AS stored SET version = version + 1 FROM ${rowsOf('id text')} WHERE stored.id = given.id RETURNING 1`,
    { id },
  ))
  const versions = async () => (await database.query<{ version: number; commits: number }>(
    'SELECT version, count(DISTINCT xmin::text)::int AS commits FROM leads WHERE id = ANY($1) GROUP BY version', [ids],
  ))
  // The first write is running when the others come, so those share a commit.
  await Promise.all(ids.map(write))
  expect(await versions()).toEqual([{ version: 2, commits: 2 }])

  const holder = await database.hold()
  await holder.query('BEGIN')
  await holder.query('SELECT 1 FROM leads WHERE id = $1 FOR UPDATE', [ids[0]])
  const others = ids.slice(1).map(write)
  const failing = database.write(planned(`SELECT 1 FROM ${rowsOf('zero int')} WHERE 1 / zero = 1`, { zero: 0 }))
  const waiting = write(ids[0]!)
  await expect(failing).rejects.toThrow('division by zero')
  await Promise.all(others)
  await holder.query('COMMIT')
  holder.release()
  await waiting
  expect(await versions()).toMatchObject([{ version: 3 }])
})

it('If one of two writes at the same moment relies on what the other changes, only the first succeeds', async () => {
  const [one, other, third] = [await counter(), await counter(), await counter()]
  const changeOf = (id: string) => {
    const before = new Change('leads', id, 1, { _id: id })
    return { change: new Change('leads', id, 2, { _id: id }, before), text: JSON.stringify({ _id: id }) }
  }
  const write = (...writes: PlannedWrite[]) => {
    const planned = new Planned()
    for (const each of writes) planned.set(each)
    return database.write(planned)
  }
  const results = await Promise.allSettled([
    write(changeOf(third)),
    write(changeOf(one)),
    write(changeOf(other), { change: new Change('leads', one, 1) }),
  ])
  expect(results.map(({ status }) => status)).toEqual(['fulfilled', 'fulfilled', 'rejected'])
})

it.skipIf(isShared).each<[string, (id: string) => Promise<unknown>]>([
  ['unordered calls of one page', (id) => call((context) => countUp(context, id), page, undefined, 'unordered')],
  ['writes outside any method', (id) => countUp({ db }, id)],
])('Somebody else who writes does not wait for hundreds of %s', async (_, write) => {
  const [busy, own] = [await counter(), await counter()]
  const heard = told(busy)
  const burst = Promise.all(Array.from({ length: 600 }, () => write(busy)))
  let [before, after] = [0, 0]
  await call(async (context) => {
    while (heard.length < 50) await pause(1)
    before = heard.length
    await countUp(context, own)
    after = heard.length
  }, otherPage)
  await burst
  expect(before).toBeLessThan(500)
  // Usually fewer than ten of the others go first, and rarely 16.
  expect(after - before).toBeLessThan(100)
})

describe('A lock', () => {
  it('lets only one of two calls take the last place', async () => {
    const team = unique('team')
    const take: Work = async (context) => {
      await context.lock(team)
      const taken = await context.db.leads.count({ professionalId: team })
      await pause(50)
      if (!taken) await context.db.leads.insert(lead(team))
    }
    await Promise.all([call(take), call(take, otherPage)])
    expect(await db.leads.count({ professionalId: team })).toBe(1)
  })

  it.runIf(isShared).each([false, true])('that causes a deadlock is retried (after a commit: %s)', async (commits) => {
    const [one, two, early] = [await counter(), await counter(), await counter()]
    let tries = 0
    let holders = 0
    const bothHold = gate()
    const crosswise = (first: string, second: string): Work => async (context) => {
      if (commits) await countUp(context, early).then(() => context.commit())
      await transaction(context, async () => {
        tries++
        await countUp(context, first)
        if (++holders === 2) bothHold.open()
        await bothHold.opened
        await countUp(context, second)
      })
    }
    await Promise.all([call(crosswise(one, two)), call(crosswise(two, one), otherPage)])
    expect(tries).toBeGreaterThan(2)
    expect([await countOf(one), await countOf(two), await countOf(early)]).toEqual([2, 2, commits ? 2 : 0])
  })
})

describe('A call whose answer was lost', () => {
  let own = ''
  const cut = () => page.sockets().at(-1)!.terminate()

  it.each<[string, (context: Context) => unknown]>([
    ['after its commit', (context) => context.afterCommit(cut)],
    ['while it is under way', () => Promise.resolve(cut()).then(() => pause(900))],
    ['between two commits', (context) => context.commit().then(cut).then(() => pause(900))],
  ])('%s is repeated, takes effect once, and gets the first answer', async (_, lose) => {
    const id = await counter()
    const sockets = page.sockets().length
    let runs = 0
    const answer = await call(async (context) => {
      const run = ++runs
      await countUp(context, id)
      if (run === 1) await lose(context)
      return run
    })
    expect([answer, await countOf(id), page.sockets().length]).toEqual([1, 1, sockets + 1])
  })

  it('is recognised by another process, and calls that only read or may run twice are not stored', async () => {
    const id = await counter()
    const seed = unique('seedofacall')
    const work: Work = async (context) => (await countUp(context, id))?.name
    expect([await call(work, page, seed), await call(work, otherPage, seed)]).toEqual(['1', '1'])

    const remembered = () => database.query('SELECT key FROM calls ORDER BY key')
    const before = await remembered()
    await call((context) => countOf(id, context.db))
    expect([await call(work, page, seed, 'anew'), await call(work, page, seed, 'anew')]).toEqual(['2', '3'])
    expect(await remembered()).toEqual(before)
  })

  it('and that was refused is not made for another tab, which was sending it, too', async () => {
    const owner = await testMember(server, 'professional', 'Eva')
    const secondTab = testPage(other)
    await secondTab.signIn(owner.email, memberPassword)
    const refusedThen = async (first: TestPage, second: TestPage, name?: string) => {
      const [id, seed] = [await counter(), unique('seedofacall')]
      await expect(call(() => Promise.reject(no()), first, seed, name)).rejects.toMatchObject(refusedNo)
      await call((context) => countUp(context, id), second, seed, name).catch(() => {})
      return countOf(id)
    }
    expect(await refusedThen(owner, secondTab)).toBe(0)
    // These calls exist in one tab only: the other request is an earlier one, which may have paid meanwhile.
    expect([await refusedThen(owner, secondTab, 'fleeting'), await refusedThen(page, otherPage)]).toEqual([1, 1])
    owner.close()
    secondTab.close()
  })

  it('does not undo a later one when it is repeated, even if it had changed nothing', async () => {
    const id = await counter()
    const naming = (name: string): Work => ({ db }) => db.leads.update(id, (stored) => void (stored.name = name))
    const seeds = { 0: unique('seedofacall'), 1: unique('seedofacall') }
    const sendBoth = () => Promise.all(Object.entries(seeds).map(([name, seed]) => call(naming(name), page, seed)))
    await sendBoth()
    await sendBoth()
    expect(await countOf(id)).toBe(1)
  })

  it.each<[string, boolean, (context: Context) => unknown]>([
    ['wrote nothing', true, () => {}],
    ['had not committed', true, (context) => countUp(context, own)],
    ['had committed a part', false, (context) => countUp(context, own).then(() => context.commit())],
  ])('and that failed unexpectedly when it %s, may run again: %s', async (_, isPassing, work) => {
    own = await counter()
    logged()
    let runs = 0
    const seed = unique('seedofacall')
    works.set(seed, async (context) => {
      if (runs++) return 'done'
      await work(context)
      throw new Error('The database is away')
    })
    const socket = new WebSocket(`${server.address.replace(/^http/, 'ws')}/socket`)
    await once(socket, 'open')
    const send = async (...again: boolean[]) => {
      socket.send(JSON.stringify(['call', 1, 'work', [seed], seed, ...again]))
      const [frame] = (await once(socket, 'message')) as [Buffer]
      return (JSON.parse(frame.toString()) as unknown[])[0]
    }
    const refusal = ['refused', 1, 'Algo ha ido mal. Inténtalo de nuevo.']
    expect([await send(), await send(true)])
      .toEqual(isPassing ? [[...refusal, true], ['answer', 1, 'done']] : [refusal, refusal])
    socket.close()
  })

  it('is given up if it breaks every connection', async () => {
    const own = testPage(server)
    let hurry: NodeJS.Timeout | undefined
    const breaking = call(() => {
      own.sockets().at(-1)!.terminate()
      hurry = setTimeout(() => own.connection.reconnect(), 30)
    }, own)
    await expect(breaking).rejects.toMatchObject({ reason: outcomeUnknown })
    clearTimeout(hurry)
    own.close()
  })
})

it('A server that closes finishes its background work first, for which it still has the database', async () => {
  const closing = await startTestServer({ declarations })
  const own = testPage(closing)
  const begun = gate()
  const done: string[] = []
  await call((context) => context.afterAnswer(async () => {
    await begun.opened
    context.afterAnswer(async () => {
      // Between these reads, a server that does not wait would go on closing.
      for (let reads = 0; reads < 20; reads++) await pause(5).then(() => context.db.leads.count({}))
      done.push('mail')
    })
  }), own)
  own.close()
  const closed = closing.close().then(() => done.push('closed'))
  begun.open()
  await closed
  expect(done).toEqual(['mail', 'closed'])
})
