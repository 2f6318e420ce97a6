import { availableParallelism } from 'node:os'
import { defineConfig, type TestProjectInlineConfiguration } from 'vitest/config'
import { LongestFirst } from './test/longestFirst.ts'

/** The seed of all that the stand-ins do by chance (`test/random.ts`). */
process.env.TEST_SEED ??= `${Date.now() % 1_000_000}`

const madrid = { TZ: 'Europe/Madrid' }

/** Turns off the optimising compiler. For an embedded database that lives for seconds, it costs more than it saves. */
const shortLived = ['--liftoff-only']

const quickPasswords = 'test/server/quickPasswords.ts'

const hasPostgres = !process.env.WITHOUT_POSTGRES

/** Lets test files share modules, because loading them again would take longer than most files run. */
const sharedModules = (...setupFiles: string[]) =>
  ({ isolate: false, setupFiles: ['test/cleanStart.ts', ...setupFiles] })

/**
 * Timeouts. On a busy machine everything takes longer, so a test fails because something never comes, and not because
 * it is late. The first tests also wait for what `later.ts` passes.
 */
const patient = { testTimeout: 180_000, hookTimeout: 180_000, expect: { poll: { timeout: 60_000 } } }

const cores = availableParallelism()

const project = (test: TestProjectInlineConfiguration['test']): TestProjectInlineConfiguration => ({
  extends: './vite.config.ts',
  // More workers than cores, because some tests wait for a timer, which needs no core.
  test: { ...patient, maxWorkers: cores + 2, ...test },
})

const projects = [
  project({ ...sharedModules(), name: 'unit', include: ['test/unit/**/*.test.ts'], env: madrid }),
  // Tests about days also run west of Greenwich.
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
    // An empty address means the embedded database.
    env: { ...madrid, TEST_DATABASE_URL: '' },
    globalSetup: 'test/server/emptyDatabase.ts',
    execArgv: shortLived,
  }),
  project({
    ...sharedModules(quickPasswords, 'test/server/ownDatabase.ts', 'test/server/allHistories.ts'),
    name: 'postgres',
    include: ['test/server/**/*.test.ts'],
    env: madrid,
    globalSetup: 'test/server/postgres.ts',
  }),
  project({
    // Each test file has its own server, which starts faster and costs less on PostgreSQL.
    ...sharedModules(quickPasswords, ...hasPostgres ? ['test/server/ownDatabase.ts'] : [], 'test/browser/eachFile.ts'),
    name: 'browser',
    include: ['test/browser/**/*.test.ts'],
    exclude: process.env.ENGINE === 'webkit' ? [] : ['test/browser/**/*.webkit.test.ts'],
    env: madrid,
    globalSetup: [hasPostgres ? 'test/server/postgres.ts' : 'test/server/emptyDatabase.ts', 'test/browser/setup.ts'],
    execArgv: shortLived,
    // These tests run after the others and leave some cores free, because their pages have to draw.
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
