/** Parses the messages of pages. They stay text until their turn, since objects may take a hundred times the memory. */

/**
 * The beginning of a message, such as `["call",7,"archiveClient",`. Pages always write it in the same way, so that it
 * can be read without parsing the rest.
 */
const heading = /^\["(\w+)"(?:,(\d{1,15})(?:,"(\w{1,64})")?)?(?:[,\]]|$)/
const longestHeading = 100

export function headingOf(message: Buffer): { kind?: string; id?: number; name: string } {
  const [, kind, id, name = ''] = heading.exec(message.toString('latin1', 0, longestHeading)) ?? []
  return { kind, id: id === undefined ? undefined : Number(id), name }
}

/** Values in a message: several times those in a program of 52 full weeks. */
const mostValues = 400_000
/** Field names in a message. Our pages have some hundred. Objects with ever new names take a hundred times as long. */
const mostNames = 2000
const deepest = 60

interface Content {
  args: unknown[]
  /** The idempotency key, which the page chooses for each call. The ids of new documents begin with it. */
  seed?: string
  isRepeated: boolean
}

/** Parses what follows the heading. `undefined` if it is not valid JSON, or exceeds one of the limits. */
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

/** PostgreSQL writes out every zero of 1e-300, so that a document could exceed its maximum size many times over. */
const farthestExponent = 29

const [quote, backslash, comma, power, capitalPower] = [...'"\\,eE'].map((sign) => sign.charCodeAt(0))
const [list, listEnd, map, mapEnd, colon] = [...'[]{}:'].map((sign) => sign.charCodeAt(0))

/** Checks the limits before the message is parsed. */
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

/** Returns the exponent without its sign, or 0 if the "e" belongs to "true" or "false". */
function exponentFrom(message: string, place: number): number {
  digits.lastIndex = place
  return Math.abs(Number(digits.exec(message)?.[0] ?? 0))
}
