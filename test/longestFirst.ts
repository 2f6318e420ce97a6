import { BaseSequencer, type TestSpecification } from 'vitest/node'

/** A part of their paths, the longest first. A clean clone has no times of its own to go by. */
const long = [
  'editors/', 'walk/', 'platform/access', 'payments/killed', 'platform/costs', 'account/abuse', 'engines/',
  'platform/offline', 'payments/paying', 'platform/drafts', 'platform/menus', 'platform/bounds', 'platform/flood',
  'clients/clients', 'account/email', 'payments/orders', 'platform/waiting', 'platform/fit', 'account/access',
]

/** What takes long begins first, so that no core waits for it in the end. */
export class LongestFirst extends BaseSequencer {
  override async sort(files: TestSpecification[]): Promise<TestSpecification[]> {
    const place = ({ moduleId }: TestSpecification) => {
      const found = long.findIndex((part) => moduleId.includes(part))
      return found < 0 ? long.length : found
    }
    return (await super.sort(files)).sort((one, other) => place(one) - place(other))
  }
}
