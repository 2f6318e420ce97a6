import { readdirSync, readFileSync } from 'node:fs'

/**
 * The processor time, in milliseconds, that this process and those that it has started have used so far. Only Linux
 * tells it.
 */
export function processorTimes(pid = process.pid, times = { load: 0, server: 0, database: 0 }) {
  const [, program, numbers = ''] = /\((.*)\) (.*)/s.exec(about(pid, 'stat')) ?? []
  const part = pid === process.pid ? 'load' : program === 'postgres' ? 'database' : 'server'
  for (const thread of threadsOf(pid)) times[part] += parseInt(about(pid, `task/${thread}/schedstat`) || '0') / 1e6
  // Of those that have ended, the system counts hundredths of a second.
  const [user = 0, system = 0] = numbers.split(' ').slice(13, 15).map(Number)
  times[part] += (user + system) * 10
  const children = about(pid, `task/${pid}/children`).split(' ').filter(Boolean)
  for (const child of children) processorTimes(Number(child), times)
  return times
}

function threadsOf(pid: number): string[] {
  try {
    return readdirSync(`/proc/${pid}/task`)
  } catch {
    return []
  }
}

/** Nothing, if the process has just ended. */
function about(pid: number, file: string): string {
  try {
    return readFileSync(`/proc/${pid}/${file}`, 'latin1')
  } catch {
    return ''
  }
}
