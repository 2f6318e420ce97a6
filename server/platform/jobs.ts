import { Cron } from 'croner'
import { report } from './report'
import { retryAfterOutage } from './retryAfterOutage'
import type { Services } from './services'

/** Scheduled work. Each run is done by one of the processes. */
export interface Job {
  /** The times, as a cron pattern in the time zone of the settings. */
  at: string
  /** Hours in which a missed run is still made up, after the server or the database was down. */
  catchUpHours?: number
  /**
   * Not a transaction: a job over many records runs one for each. `since` is when the job was due before this run, but
   * at most `catchUpHours` ago.
   */
  run(services: Services, due: Date, since?: Date): Promise<unknown>
}

export interface Scheduler {
  /** Starts no more runs, and waits for the current ones. */
  close(): Promise<void>
}

export async function startJobs(services: Services, jobs: Record<string, Job>): Promise<Scheduler> {
  const { database, settings } = services
  const running = new Set<Promise<void>>()

  async function claimAndRun(name: string, job: Job, due: Date): Promise<void> {
    let former: { at: number } | undefined
    await retryAfterOutage(services, async () => {
      if (!isTimely(job, due)) return
      former ??= (await database.query<{ at: number }>(claim, [name, due.toISOString()]))[0]
      if (former) await job.run(services, due, new Date(Math.max(former.at, due.getTime() - patienceOf(job))))
    })
  }

  function begin(name: string, job: Job, due: Date): Promise<void> {
    const run = claimAndRun(name, job, due)
      .catch((error: unknown) => report(`Tarea ${name}`, error))
      .finally(() => running.delete(run))
    running.add(run)
    return run
  }

  // A new job has missed nothing, so its last run counts as now.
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
    if (due && job.catchUpHours && isTimely(job, due)) void begin(name, job, due)
    return clock
  })

  return {
    async close() {
      for (const clock of clocks) clock.stop()
      await Promise.all(running)
    },
  }
}

const patienceOf = ({ catchUpHours = 0 }: Job): number => catchUpHours * 3_600_000
const isTimely = (job: Job, due: Date): boolean => Date.now() - due.getTime() <= Math.max(patienceOf(job), 60_000)

/**
 * Claims a run for one process, and returns when the job was due before. A time in the future, from when the clock was
 * ahead, does not block the runs of today, but its own run is not claimed twice.
 */
const claim = `WITH former AS (SELECT due FROM jobs WHERE name = $1 FOR UPDATE)
  UPDATE jobs SET due = $2 FROM former WHERE name = $1
    AND (jobs.due < $2 OR (jobs.due > now() + interval '10 minutes' AND jobs.due <> $2))
  RETURNING (extract(epoch FROM former.due) * 1000)::float8 AS at`

/** Returns the planned time of the last run, by which all processes identify it. The current second counts as past. */
const lastDue = (clock: Cron): Date | undefined => clock.previousRuns(1, new Date(Date.now() + 1000))[0]
