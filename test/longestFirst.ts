import { BaseSequencer, type TestSpecification } from 'vitest/node'

/** A part of their paths, the longest first. A clean clone has no times of its own to go by. */
const long = [
  'editors/', 'update/', 'platform/waiting', 'walk/', 'account/abuse', 'platform/offline', 'payments/paying',
  'platform/watchdog', 'platform/access', 'payments/killed', 'platform/embedded', 'account/access',
  'platform/menus', 'training/doing', 'storm/', 'platform/flood', 'platform/whole', 'platform/alone',
  'platform/layers', 'training/workouts', 'platform/fit', 'agenda/trainer', 'evolution/evolution', 'engines/',
]

/**
 * What takes long begins first, so that no core waits for it in the end. A worker that goes on with a file of another
 * project has to load everything anew, so those of each stay together.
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
