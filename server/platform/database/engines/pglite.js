// The embedded database in a worker thread, where no statement blocks the server. It returns PostgreSQL's answers as
// raw bytes: parsing them here and copying the rows would cost several times as much. Node.js runs this file as it is,
// also from the sources.
import { on } from 'node:events'
import { existsSync, fsyncSync, readlinkSync } from 'node:fs'
import { basename } from 'node:path'
import { parentPort, workerData as signs } from 'node:worker_threads'
import { PGlite, protocol } from '@electric-sql/pglite'
import { NodeFS } from '@electric-sql/pglite/nodefs'

const { serialize } = protocol
const errorCode = 'E'.charCodeAt(0)
const self = '/proc/thread-self'
const prepared = new Set()
let database
let hasEnded = false

/** A folder where each commit is on the disk before it is answered. With PGlite's own, a power cut destroys it. */
class SyncedFolder extends NodeFS {
  async init(...given) {
    const { emscriptenOpts } = await super.init(...given)
    emscriptenOpts.preRun.push(({ FS, NODEFS }) => {
      NODEFS.stream_ops.fsync = ({ nfd, node }) => {
        // Windows refuses to sync folders, and the database would not open.
        if (process.platform !== 'win32' || FS.isFile(node.mode)) NODEFS.tryFSOperation(() => fsyncSync(nfd))
        return 0
      }
      // PGlite takes errors that it does not know for success, such as those of a network disk. 29 is its `EIO`.
      const { convertNodeCode } = NODEFS
      NODEFS.convertNodeCode = (error) => convertNodeCode(error) ?? 29
    })
    return { emscriptenOpts }
  }
}

const requests = {
  open: ({ startParams, dataDir, ...options }) => told(async () => {
    database = await PGlite.create({
      ...options,
      fs: dataDir && new SyncedFolder(dataDir),
      startParams: [...PGlite.defaultStartParams, ...startParams],
    })
  }),
  close: () => told(() => database.close()),
  run: (script) => send(serialize.query(script)),

  /** A statement with a name is prepared once. */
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

/** Returns an error instead of throwing it, so that the operator is told why the database does not open. */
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
  // The transaction is committed only by this message, which may fail.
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

// The thread's number, for the watchdog (`limits/watchdog.ts`). Only Linux has one.
if (existsSync(self)) signs[1] = basename(readlinkSync(self))
const giveSign = () => Atomics.add(signs, 0, 1)
// Timers do not fire while one statement follows another, so each answer gives a sign too.
setInterval(giveSign, 500)

for await (const [[kind, ...given]] of on(parentPort, 'message')) {
  const began = performance.now()
  // An exception is not an answer from PostgreSQL. It ends this thread, and the server with it.
  const answer = await requests[kind](...given)
  const { failure } = answer
  // Copied, because small buffers share their memory, and all of it would be transferred.
  const bytes = new Uint8Array(failure ? 0 : answer)
  giveSign()
  parentPort.postMessage({ bytes, failure, took: performance.now() - began }, [bytes.buffer])
  // After a `PANIC`, the next request would make the database loop for ever.
  if (hasEnded) break
}
