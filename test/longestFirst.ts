import { BaseSequencer, type TestSpecification } from 'vitest/node'

/** Parts of the paths of slow test files, the slowest first. A new clone has no measured times to sort by. */
const long = [
  'editors/', 'update/', 'platform/waiting', 'walk/', 'account/abuse', 'platform/offline', 'payments/paying',
  'platform/watchdog', 'platform/access', 'payments/killed', 'platform/embedded', 'account/access',
  'platform/menus', 'training/doing', 'storm/', 'platform/flood', 'platform/whole', 'platform/alone',
  'platform/layers', 'training/workouts', 'platform/fit', 'agenda/trainer', 'evolution/evolution', 'engines/',
]

/**
 * Runs slow test files first, so that no core waits for them in the end. Files of the same project stay together,
 * because a worker that changes to another project has to load all modules again.
 */
export class LongestFirst extends BaseSequencer {
  override async sort(files: TestSpecification[]): Promise<TestSpecification[]> {
    const sorted = await super.sort(files)
    const projects = [...new Set(sorted.map(({ project }) => project))]
    const place = ({ project, moduleId }: TestSpecification) => {
      const found = long.findIndex((part) => moduleId.includes(part))
      return (projects.indexOf(project) + 1) * long.length + (found < 0 ? 0 : found - long.length)
    }
    return sorted.sort((one, other) => place(one) - place(other))
  }
}
