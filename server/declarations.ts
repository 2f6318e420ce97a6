import * as areas from './areas'
import type { Area } from './platform/area'
import type { Routes } from './platform/routes'

/** Merges what all areas declare. */

type Declared<K extends keyof Area> = Extract<(typeof areas)[keyof typeof areas], Record<K, object>>[K]
type Together<Each> =
  (Each extends unknown ? (one: Each) => void : never) extends (all: infer All) => void ? All : never

function gather<K extends keyof Area>(kind: K): Together<Declared<K>> {
  const entries = Object.values<Area>(areas).flatMap((area) => Object.entries(area[kind] ?? {}))
  const twice = entries.find(([name], index) => entries.findIndex(([other]) => other === name) < index)
  if (twice) throw new Error(`Two areas declare ${twice[0]}`)
  return Object.fromEntries(entries) as Together<Declared<K>>
}

export const indexes = gather('indexes')
export const operations = gather('operations')
export const jobs = gather('jobs')
export const routes: Routes = Object.assign({}, gather('routes'))
export const previews = Object.values<Area>(areas).flatMap(({ preview }) => preview ?? [])
export const starts = Object.values<Area>(areas).flatMap(({ start }) => start ?? [])

/** Everything that pages may call. */
export const methods = gather('methods')
export type Methods = typeof methods

/** Everything that pages may subscribe to. */
export const publications = gather('publications')
export type Publications = typeof publications
