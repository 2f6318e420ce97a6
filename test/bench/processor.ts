import { readdirSync, readFileSync } from 'node:fs'

/** Returns the processor time in milliseconds that a process and those started by it have used. Only on Linux. */
export function processorTimes(pid = process.pid, times = { load: 0, server: 0, database: 0 }) {
  const [, program, numbers = ''] = /\((.*)\) (.*)/s.exec(about(pid, 'stat')) ?? []
  const part = pid === process.pid ? 'load' : program === 'postgres' ? 'database' : 'server'
  for (const thread of threadsOf(pid)) times[part] += parseInt(about(pid, `task/${thread}/schedstat`) || '0') / 1e6
  // The time of processes that have ended, which the system counts in hundredths of a second.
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

/** Reads a file about a process. Empty if the process has just ended. */
function about(pid: number, file: string): string {
  try {
    return readFileSync(`/proc/${pid}/${file}`, 'latin1')
  } catch {
    return ''
  }
}
