import { createHash } from 'node:crypto'
import { readdirSync, readFileSync } from 'node:fs'
import { expect, it } from 'vitest'
import { drawingAddress } from '@/both/training/drawings'
import { catalogue } from '@/server/training/catalogue'

it('Every exercise of the catalogue has two drawings of its own', () => {
  const addresses = catalogue.flatMap(({ images }) => images.map(drawingAddress))
  expect(readdirSync('public/img/exercises').map((file) => `/img/exercises/${file}`).toSorted())
    .toEqual(addresses.toSorted())
  const contents = addresses.map((address) => createHash('sha1').update(readFileSync(`public${address}`)).digest('hex'))
  expect(new Set(contents).size).toBe(2 * catalogue.length)
})
