import { appendFile, readFile, rm } from 'node:fs/promises'
import { join } from 'node:path'
import { Worker } from 'node:worker_threads'
import { limit, type Limits } from './limits'
import { presentWork, stretches } from './work'

/**
 * Where the thread that serves everybody stands still, nobody is heard any more, not even the signal to end, and where
 * that of the embedded database does, hardly anybody. A watchdog, in another thread, notices that, tells whose work it
 * was, and ends the process, so that whoever has started it starts it anew.
 */

/** Seconds of processor time: a machine that sleeps, or has no time for us, is not one that stands still. */
const usualPatience = {
  forPeople: 15,
  /** The database may tidy up a large table, and would begin again after each restart. */
  forOwnWork: 600,
}

const day = 24 * 60 * 60_000
const standstills = limit('standstills', { most: 1, per: 'day', reason: 'Una petición tuya ha detenido Korvana.' })
const fileIn = (folder: string) => join(folder, 'standstills')

/** Whether somebody has stopped the server within a day, by just this if it is named: the page would send it again. */
export const hasStoodStill = (limits: Limits, who: string, name = ''): boolean =>
  limits.isUsed(standstills(`${who} ${name}`))

/** What the thread beside us has left behind, of this process and those before it. */
export async function recallStandstills(folder: string, limits: Limits): Promise<void> {
  const lines = (await readFile(fileIn(folder), 'utf8').catch(() => '')).split('\n').filter(Boolean)
  await rm(fileIn(folder), { force: true })
  for (const line of lines) {
    const [at = '', name = '', address = '', account, told] = line.split(' ')
    const left = 1 - (Date.now() - Number(at)) / day
    if (left <= 0) continue
    // The address stands for a visitor, and not for those who are signed in there.
    const who = account || address
    const uses = (amount: number) => [standstills(`${who} `, amount), standstills(`${who} ${name}`, amount)]
    // The other processes heard of it at the first recall: from what they add up, this takes what comes next.
    if (told) limits.add(...uses(-left))
    limits.add(...uses(left))
    await appendFile(fileIn(folder), told ? `${line}\n` : `${line} told\n`)
  }
}

/** What other threads see of one. */
interface Heartbeat {
  /**
   * A count that goes on with each piece of work, and while there is none; and the number that the system has for the
   * thread, if any.
   */
  signs: Int32Array
  work: Uint8Array
}

export const newHeartbeat = (): Heartbeat => ({
  signs: new Int32Array(new SharedArrayBuffer(stretches.byteLength)),
  work: new Uint8Array(new SharedArrayBuffer(presentWork.length)),
})

const own: Heartbeat = { signs: stretches, work: presentWork }
/** Of the threads that everybody needs: this one, and that of the embedded database. */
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

/** Goes to the other thread as text, and so uses nothing of this file. */
function watch({ heartbeats, patience, file }: Watched): void {
  const { appendFileSync, readFileSync, writeSync } = process.getBuiltinModule('node:fs')

  /** The seconds that a thread has worked; where no system tells that, those of the whole process. */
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
      // First the line: what comes next is counted before it is named.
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
