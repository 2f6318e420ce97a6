/**
 * What pages send. It stays text until its turn, since a few thousand characters can hold a hundred times their weight
 * in objects.
 */

/** Such as `["call",7,"archiveClient",`. Pages write it always the same, so it is known without reading the rest. */
const heading = /^\["(\w+)"(?:,(\d{1,15})(?:,"(\w{1,64})")?)?(?:[,\]]|$)/
const longestHeading = 100

export function headingOf(message: Buffer): { kind?: string; id?: number; name: string } {
  const [, kind, id, name = ''] = heading.exec(message.toString('latin1', 0, longestHeading)) ?? []
  return { kind, id: id === undefined ? undefined : Number(id), name }
}

/** Several times what a program of 52 full weeks has. */
const mostValues = 400_000
/** Our pages have some hundred names for fields. To make objects with ever new ones takes a hundred times as long. */
const mostNames = 2000
const deepest = 60

interface Content {
  args: unknown[]
  /** The page's own for each call: it gives the ids of new documents, and tells a call from all others. */
  seed?: string
  isRepeated: boolean
}

/** What stands behind the heading, or nothing if that is no JSON, or beyond all use. */
export function contentOf(message: string): Content | undefined {
  if (!isReadable(message)) return undefined
  try {
    const [, , , args, seed, again] = JSON.parse(message) as unknown[]
    return Array.isArray(args) ? { args, seed: isSeed(seed) ? seed : undefined, isRepeated: again === true } : undefined
  } catch {
    return undefined
  }
}

const isSeed = (value: unknown): value is string => typeof value === 'string' && /^\w{10,30}$/.test(value)

/** The database writes out every zero of 1e-300, by which a record would outgrow its bound many times over. */
const farthestExponent = 29

const [quote, backslash, comma, power, capitalPower] = [...'"\\,eE'].map((sign) => sign.charCodeAt(0))
const [list, listEnd, map, mapEnd, colon] = [...'[]{}:'].map((sign) => sign.charCodeAt(0))

/** Counts before anything is made of it. */
function isReadable(message: string): boolean {
  let values = 0
  let depth = 0
  let isText = false
  let textStart = 0
  const names = new Set<string>()
  for (let place = 0; place < message.length; place++) {
    const sign = message.charCodeAt(place)
    if (sign === quote) {
      isText = !isText
      if (isText) textStart = place
    } else if (isText) place += sign === backslash ? 1 : 0
    else if (sign === comma) values++
    else if (sign === colon) {
      if (names.add(message.slice(textStart, place)).size > mostNames) return false
    } else if (sign === list || sign === map) {
      values++
      if (++depth > deepest) return false
    } else if (sign === listEnd || sign === mapEnd) depth--
    else if (sign === power || sign === capitalPower) {
      if (exponentFrom(message, place + 1) > farthestExponent) return false
    }
  }
  return values <= mostValues
}

const digits = /[+-]?\d+/y

/** Without its sign; 0 where that letter belongs to "true" or "false". */
function exponentFrom(message: string, place: number): number {
  digits.lastIndex = place
  return Math.abs(Number(digits.exec(message)?.[0] ?? 0))
}
