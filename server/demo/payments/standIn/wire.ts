import { isRecord } from '@/both/platform/selector'
import type { Desk } from './books'

/** The format of the service's requests and answers. */

/** Decodes a form, in which `items[0][price]=x` is a list of records. */
export function decodeForm(form: string): Record<string, unknown> {
  const root: Record<string, unknown> = Object.create(null)
  for (const [name, value] of new URLSearchParams(form)) {
    const keys = name.replaceAll(']', '').split('[')
    let place = root
    for (const key of keys.slice(0, -1)) {
      const inner = place[key]
      place = place[key] = isRecord(inner) ? inner : Object.create(null)
    }
    place[keys.at(-1) ?? ''] = value
  }
  return Object.fromEntries(Object.entries(root).map(([key, value]) => [key, withLists(value)]))
}

function withLists(value: unknown): unknown {
  if (!isRecord(value)) return value
  const entries = Object.entries(value).map(([key, inner]) => [key, withLists(inner)] as const)
  return '0' in value ? entries.map(([, inner]) => inner) : Object.fromEntries(entries)
}

/** Finds the entry for a request in a table like `{ 'GET /v1/coupons/:id': … }`, and the id in its path. */
export function routeIn<T>(table: Record<string, T>, request: string): { entry: T; id: string } | undefined {
  for (const [pattern, entry] of Object.entries(table)) {
    const match = new RegExp(`^${pattern.replace(':id', '([^/]+)')}/?$`).exec(request)
    if (match) return { entry, id: decodeURIComponent(match[1] ?? '') }
  }
  return undefined
}

function expanded(desk: Desk, value: unknown, [key, ...rest]: string[]): unknown {
  if (Array.isArray(value)) return value.map((each) => expanded(desk, each, key ? [key, ...rest] : []))
  const { records, deleted } = desk.books
  const record = typeof value === 'string' ? [...records, ...deleted].find(({ id }) => id === value) : value
  return key && isRecord(record) ? { ...record, [key]: expanded(desk, record[key], rest) } : record
}

/** Encodes an answer. Links are ids and an invoice's payments are left out, unless the request expands them. */
export function written(answer: object, address: string, desk?: Desk, expand: string[] = []): string {
  const whole = expand.reduce<unknown>((value, path) => (desk ? expanded(desk, value, path.split('.')) : value), answer)
  return JSON.stringify(whole, (key, value: unknown) => {
    if (key === 'payments' && !expand.some((path) => path.startsWith(key))) return undefined
    return ['invoice_pdf', 'hosted_invoice_url'].includes(key) && typeof value === 'string' ? address + value : value
  })
}
