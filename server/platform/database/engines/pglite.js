// The embedded database in a thread of its own, where no statement holds up the server. It takes statements, and gives
// what PostgreSQL answers as it is: to take that apart here and copy the rows over would cost several times as much.
// Node.js runs this file as it stands, from the sources too.
import { on } from 'node:events'
import { existsSync, readlinkSync } from 'node:fs'
import { basename } from 'node:path'
import { parentPort, workerData as signs } from 'node:worker_threads'
import { PGlite, protocol } from '@electric-sql/pglite'

const { serialize } = protocol
const errorCode = 'E'.charCodeAt(0)
const self = '/proc/thread-self'
const prepared = new Set()
let database
let hasEnded = false

const requests = {
  open: ({ startParams, ...options }) => told(async () => {
    database = await PGlite.create({ ...options, startParams: [...PGlite.defaultStartParams, ...startParams] })
  }),
  close: () => told(() => database.close()),
  run: (script) => send(serialize.query(script)),

  /** What has a name is planned once. */
  async query(text, values, name = '') {
    if (name && !prepared.has(name)) {
      const answer = await send(serialize.parse({ name, text }))
      if (errorIn(answer)) return answer
      prepared.add(name)
    }
    return send(
      ...(name ? [] : [serialize.parse({ text })]),
      serialize.bind({ statement: name, values }),
      serialize.describe({ type: 'P' }),
      serialize.execute({}),
    )
  },
}

/** Whoever starts the server may be able to mend it. */
async function told(work) {
  try {
    await work()
    return Buffer.alloc(0)
  } catch ({ message, code, errno }) {
    return { failure: { message, code, errno } }
  }
}

async function send(...messages) {
  const answer = await exchange(Buffer.concat(messages))
  hasEnded = errorIn(answer)?.includes('\0VPANIC\0')
  if (hasEnded) return answer
  // It commits only now, and may fail to.
  return Buffer.concat([answer, await exchange(serialize.sync())])
}

async function exchange(message) {
  const parts = []
  await database.execProtocolRawStream(message, { syncToFs: false, onRawData: (part) => void parts.push(part.slice()) })
  return Buffer.concat(parts)
}

function errorIn(answer) {
  for (let start = 0; start < answer.length;) {
    const end = start + 1 + answer.readInt32BE(start + 1)
    if (answer[start] === errorCode) return answer.toString('latin1', start, end)
    start = end
  }
}

// For whoever watches that no statement takes for ever. Only Linux numbers its threads so.
if (existsSync(self)) signs[1] = basename(readlinkSync(self))
const giveSign = () => Atomics.add(signs, 0, 1)
// No timer comes while the next statement is at hand.
setInterval(giveSign, 500)

for await (const [[kind, ...given]] of on(parentPort, 'message')) {
  const began = performance.now()
  // What a statement throws is no answer of PostgreSQL's: it ends this thread, and the server with it.
  const answer = await requests[kind](...given)
  const { failure } = answer
  // A copy: small buffers share their memory with others, and all of it would travel.
  const bytes = new Uint8Array(failure ? 0 : answer)
  giveSign()
  parentPort.postMessage({ bytes, failure, took: performance.now() - began }, [bytes.buffer])
  // Spoken to after its end, the database would spin for ever.
  if (hasEnded) break
}
