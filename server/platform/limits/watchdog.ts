import { appendFile, readFile, rm } from 'node:fs/promises'
import { join } from 'node:path'
import { Worker } from 'node:worker_threads'
import { limit, type Limits } from './limits'
import { presentWork, stretches } from './work'

/**
 * A watchdog in a thread of its own. If the main thread hangs, nobody is served, and not even a signal ends the
 * process. If the thread of the embedded database hangs, hardly anybody is served. The watchdog then logs whose work it
 * was, and kills the process, so that whatever has started it starts it again.
 */

/** Seconds of processor time. A machine that sleeps or is busy with other programs does not count as a hang. */
const usualPatience = {
  forPeople: 15,
  /** Longer, since the database may vacuum a large table, and would begin again after each restart. */
  forOwnWork: 600,
}

const day = 24 * 60 * 60_000
const standstills = limit('standstills', { most: 1, per: 'day', reason: 'Una petición tuya ha detenido Korvana.' })
const fileIn = (folder: string) => join(folder, 'standstills')

/**
 * True if a request of this person has made the server hang within the last day. With `name`, only that request counts:
 * the page would repeat it.
 */
export const hasHung = (limits: Limits, who: string, name = ''): boolean =>
  limits.isUsed(standstills(`${who} ${name}`))

/** Counts the hangs that the watchdogs of earlier processes have written down. */
export async function loadHangs(folder: string, limits: Limits): Promise<void> {
  const lines = (await readFile(fileIn(folder), 'utf8').catch(() => '')).split('\n').filter(Boolean)
  await rm(fileIn(folder), { force: true })
  for (const line of lines) {
    const [at = '', name = '', address = '', account, told] = line.split(' ')
    const left = 1 - (Date.now() - Number(at)) / day
    if (left <= 0) continue
    // The address counts only for visitors, not for people who are signed in there.
    const who = account || address
    const uses = (amount: number) => [standstills(`${who} `, amount), standstills(`${who} ${name}`, amount)]
    // The other processes have counted a `told` hang already, so the amounts for them cancel out. Here only the
    // positive one has an effect, since a count never falls below zero.
    if (told) limits.add(...uses(-left))
    limits.add(...uses(left))
    await appendFile(fileIn(folder), told ? `${line}\n` : `${line} told\n`)
  }
}

/** The state of a thread, in memory that the watchdog shares. */
interface Heartbeat {
  /**
   * The first number is a counter that rises with each piece of work, and regularly while there is none. The second is
   * the thread's number in the system, if there is one.
   */
  signs: Int32Array
  work: Uint8Array
}

export const newHeartbeat = (): Heartbeat => ({
  signs: new Int32Array(new SharedArrayBuffer(stretches.byteLength)),
  work: new Uint8Array(new SharedArrayBuffer(presentWork.length)),
})

const own: Heartbeat = { signs: stretches, work: presentWork }
/** The threads that everybody needs: the main thread, and that of the embedded database. */
export const heartbeats = new Set([own])

export function startWatchdog(folder: string, patience = usualPatience): void {
  own.signs[1] = process.pid
  setInterval(() => Atomics.add(own.signs, 0, 1), 500).unref()
  const workerData: Watched = { heartbeats: [...heartbeats], patience, file: fileIn(folder) }
  const code = `(${watch.toString()})(require('node:worker_threads').workerData)`
  new Worker(code, { eval: true, workerData, resourceLimits: { maxOldGenerationSizeMb: 16 } }).unref()
}

interface Watched {
  heartbeats: Heartbeat[]
  patience: typeof usualPatience
  file: string
}

/** Runs in the watchdog's thread. It is passed there as text, so it must not use anything else from this file. */
function watch({ heartbeats, patience, file }: Watched): void {
  const { appendFileSync, readFileSync, writeSync } = process.getBuiltinModule('node:fs')

  /** Returns the seconds that a thread has worked, or those of the whole process if the system does not tell. */
  function worked(task = 0): number {
    try {
      return Number(readFileSync(`/proc/self/task/${task}/schedstat`, 'utf8').split(' ')[0]) / 1e9
    } catch {
      const { user, system } = process.cpuUsage()
      return (user + system) / 1e6
    }
  }

  function watchOne({ signs, work: line }: Heartbeat): void {
    let [seen, since] = [-1, 0]
    setInterval(() => {
      // Read before the counter, which rises before the line changes: otherwise the next work could be blamed.
      const [work = ''] = new TextDecoder().decode(line.slice()).split('\n')
      const [name, address, account] = work.split(' ')
      const [beat, now] = [Atomics.load(signs, 0), worked(signs[1])]
      if (beat !== seen) [seen, since] = [beat, now]
      if (now - since < (address ? patience.forPeople : patience.forOwnWork)) return
      const whose = address ? `${name} de ${account ? `la cuenta ${account}, ` : ''}${address}` : 'sus propias tareas'
      const seconds = Math.round(now - since)
      writeSync(2, `Korvana lleva ${seconds} s sin responder a nadie, ocupada con ${whose}: se termina el proceso.\n`)
      if (address) appendFileSync(file, `${Date.now()} ${work}\n`)
      process.kill(process.pid, 'SIGKILL')
    }, 1000)
  }

  heartbeats.forEach(watchOne)
}
