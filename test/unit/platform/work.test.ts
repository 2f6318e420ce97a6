import { afterAll, beforeAll, expect, it, vi } from 'vitest'
import { Requester, resume, resumeAfter } from '@/server/platform/limits/work'

class Watched extends Requester {
  paid = 0
  override pay(milliseconds: number): void {
    this.paid += milliseconds
  }
}

let time = 0
beforeAll(() => void vi.spyOn(performance, 'now').mockImplementation(() => time))
afterAll(() => void vi.restoreAllMocks())

it('Processor time counts for the requester whose work has used it, even if several are answered at once', async () => {
  let answer = () => {}
  const answered = new Promise<void>((resolve) => (answer = resolve))
  const requesters = await Promise.all([200, 0, 100].map(async (milliseconds, place) => {
    const requester = new Watched(`203.0.113.${place}`)
    await resume({ name: 'work', requester })
    if (place === 2) setTimeout(answer)
    await resumeAfter(() => answered)
    // Between these steps, the work of the others could run.
    for (let step = 0; step < 10; step++) {
      await Promise.resolve()
      time += milliseconds / 10
    }
    return requester
  }))
  await new Promise(setImmediate)
  expect(requesters.map(({ paid }) => paid)).toEqual([200, 0, 100])
})
