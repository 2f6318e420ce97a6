import { expect, it } from 'vitest'
import { chunkJoiner, chunkLength, inChunks } from '@/both/platform/chunks'
import { applyEdits, type Edit, editsBetween, sharing } from '@/both/platform/edits'
import { isRecord } from '@/both/platform/selector'

const travelled = <T>(value: T) => JSON.parse(JSON.stringify(value)) as T

it('Edits change any document into any other one, and leave the original as it is', () => {
  let seed = 1
  const below = (count: number) => (seed = (seed * 48271) % 2147483647) % count
  const some = <T>(make: () => T) => Array.from({ length: below(4) }, make)
  const record = (depth: number): object =>
    Object.fromEntries(some(() => [['a', 'b', 'constructor', '__proto__', '0'][below(5)], value(depth)]))
  function value(depth: number): unknown {
    if (!depth || !below(4)) return [1, 1, 'x', null, false, undefined][below(6)]
    return below(2) ? some(() => value(depth - 1)) : record(depth - 1)
  }
  const inOrder = (part: object) => Object.fromEntries(Object.entries(part).sort(([a], [b]) => (a < b ? -1 : 1)))
  const written = (document: unknown) =>
    JSON.stringify(document, (_, part: unknown) => (isRecord(part) ? inOrder(part) : part))
  for (let round = 0; round < 5000; round++) {
    const [before, after] = [travelled({ a: value(3) }), { a: value(3) }]
    const was = written(before)
    expect(written(applyEdits(before, travelled(editsBetween(before, after))))).toBe(written(after))
    expect(written(sharing(before, after))).toBe(written(after))
    expect(written(before)).toBe(was)
  }
})

it.each<[string, number[], Edit[]]>([
  ['at the end', [1, 2, 3, 4], [['splice', [], 3, 0, [{ n: 4 }]]]],
  ['at the start', [0, 1, 2, 3], [['splice', [], 0, 0, [{ n: 0 }]]]],
  ['out of the middle', [1, 3], [['splice', [], 1, 1, []]]],
  ['within an element', [1, 7, 3], [['put', [1, 'n'], 7]]],
])('A change %s of a list leaves the other elements alone', (_, numbers, edits) => {
  const before = [1, 2, 3].map((n) => ({ n }))
  expect(editsBetween(before, numbers.map((n) => ({ n })))).toEqual(edits)
  const after = sharing(before, applyEdits(before, edits))
  expect(after).toContain(before[0])
  expect(after).toContain(before[2])
})

it.each([0, 1, chunkLength - 3])('Chunks are joined to their message, even if they split a character (%i)', (shift) => {
  const message = `["${'x'.repeat(shift)}${'💪'.repeat(chunkLength)}"]`
  const join = chunkJoiner()
  const arrived = [...inChunks(message), '[]'].map((chunk) => join(Buffer.from(chunk).toString()))
  expect(arrived.filter(Boolean)).toEqual([message, '[]'])
})
