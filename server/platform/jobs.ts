import { Cron } from 'croner'
import type { Services } from './services'

/** Work that is done by the clock, by one of the processes. */
export interface Job {
  /** When, as a cron pattern in the time zone of the settings. */
  at: string
  /** A run that was missed while no server ran is made up, once, if it was due at most so long ago. */
  catchUpHours?: number
  /** It is no transaction as a whole: a job over many records makes one for each. */
  run(services: Services, due: Date): Promise<unknown>
}

export interface Scheduler {
  /** Lets the runs under way finish, and begins no more. */
  close(): Promise<void>
}

export async function startJobs(services: Services, jobs: Record<string, Job>): Promise<Scheduler> {
  const { database, settings } = services
  const running = new Set<Promise<void>>()

  async function claimAndRun(name: string, job: Job, due: Date): Promise<void> {
    const claim = 'UPDATE jobs SET due = $2 WHERE name = $1 AND due < $2 RETURNING 1'
    if ((await database.query(claim, [name, due.toISOString()])).length) await job.run(services, due)
  }

  function begin(name: string, job: Job, due: Date): Promise<void> {
    const run = claimAndRun(name, job, due)
      .catch((error: unknown) => console.error(`Tarea ${name}:`, error))
      .finally(() => running.delete(run))
    running.add(run)
    return run
  }

  // A job that is new has missed nothing.
  await database.query(
    'INSERT INTO jobs SELECT jsonb_array_elements_text($1::text::jsonb), $2 ON CONFLICT DO NOTHING',
    [JSON.stringify(Object.keys(jobs)), new Date().toISOString()],
  )
  const clocks = Object.entries(jobs).map(([name, job]) => {
    const options = { timezone: settings.TIME_ZONE, protect: true, unref: true }
    const clock = new Cron(job.at, options, async (self: Cron) => {
      const due = lastDue(self)
      if (due) await begin(name, job, due)
    })
    const due = lastDue(clock)
    if (due && Date.now() - due.getTime() <= (job.catchUpHours ?? 0) * 3_600_000) void begin(name, job, due)
    return clock
  })

  return {
    async close() {
      for (const clock of clocks) clock.stop()
      await Promise.all(running)
    },
  }
}

/** All processes name a run by the time for which it was planned. The present second counts as past. */
const lastDue = (clock: Cron): Date | undefined => clock.previousRuns(1, new Date(Date.now() + 1000))[0]
