import { availableParallelism } from 'node:os'
import { defineConfig, type TestProjectInlineConfiguration } from 'vitest/config'
import { LongestFirst } from './test/longestFirst.ts'

/** Of all that the stand-ins do by chance (`test/luck.ts`). */
process.env.TEST_SEED ??= `${Date.now() % 1_000_000}`

const madrid = { TZ: 'Europe/Madrid' }

/** An embedded database that lives for seconds is not worth optimising: that would take more time than it runs. */
const shortLived = ['--liftoff-only']

const quickPasswords = 'test/server/quickPasswords.ts'

const hasPostgres = !process.env.WITHOUT_POSTGRES

/** To load them would take longer than most test files do. */
const sharedModules = (...setupFiles: string[]) =>
  ({ isolate: false, setupFiles: ['test/cleanStart.ts', ...setupFiles] })

/**
 * On a busy machine all takes longer: what ends a test is that nothing comes any more, not that it comes late. The
 * first ones also wait for what `later.ts` brings.
 */
const patient = { testTimeout: 180_000, hookTimeout: 180_000, expect: { poll: { timeout: 60_000 } } }

const cores = availableParallelism()

const project = (test: TestProjectInlineConfiguration['test']): TestProjectInlineConfiguration => ({
  extends: './vite.config.ts',
  // Some wait for a clock, which needs no core.
  test: { ...patient, maxWorkers: cores + 2, ...test },
})

const projects = [
  project({ ...sharedModules(), name: 'unit', include: ['test/unit/**/*.test.ts'], env: madrid }),
  // What is about days holds west of Greenwich too.
  project({
    ...sharedModules(),
    name: 'days',
    include: ['test/unit/**/*.days.test.ts'],
    env: { TZ: 'America/New_York' },
  }),
  project({
    ...sharedModules(quickPasswords),
    name: 'server',
    include: ['test/server/**/*.test.ts'],
    // No address: the embedded database.
    env: { ...madrid, TEST_DATABASE_URL: '' },
    globalSetup: 'test/server/emptyDatabase.ts',
    execArgv: shortLived,
  }),
  project({
    ...sharedModules(quickPasswords, 'test/server/ownDatabase.ts', 'test/server/allParted.ts'),
    name: 'postgres',
    include: ['test/server/**/*.test.ts'],
    env: madrid,
    globalSetup: 'test/server/postgres.ts',
  }),
  project({
    // Each file has a server of its own, which begins sooner and costs less on PostgreSQL.
    ...sharedModules(quickPasswords, ...hasPostgres ? ['test/server/ownDatabase.ts'] : [], 'test/browser/eachFile.ts'),
    name: 'browser',
    include: ['test/browser/**/*.test.ts'],
    exclude: process.env.ENGINE === 'webkit' ? [] : ['test/browser/**/*.webkit.test.ts'],
    env: madrid,
    globalSetup: [hasPostgres ? 'test/server/postgres.ts' : 'test/server/emptyDatabase.ts', 'test/browser/setup.ts'],
    execArgv: shortLived,
    // Each test file has pages that draw: after the others, and with cores to spare.
    maxWorkers: Math.max(1, Math.floor(cores * 3 / 4)),
    sequence: { groupOrder: 1 },
  }),
]

export default defineConfig({
  test: {
    projects: projects.filter(({ test }) => test?.name !== 'postgres' || hasPostgres),
    sequence: { sequencer: LongestFirst },
  },
})
