import { clauses, Condition, type Selector } from '@/both/selector'
import type { Fields } from './changes'

/**
 * Selectors and sort orders as SQL over the column `doc`.
 * Values travel as parameters; paths come from our own code.
 */
export class SqlText {
  readonly values: unknown[] = []

  /** A parameter in its place: `$1`, `$2`… */
  value(value: unknown): string {
    this.values.push(value)
    return `$${this.values.length}`
  }

  json(value: unknown): string {
    return `${this.value(JSON.stringify(value))}::jsonb`
  }

  where<T>(selector: Selector<T>): string {
    const tests = clauses(selector).map(([path, wanted]) =>
      path === 'anyOf'
        ? `(${(wanted as Selector<T>[]).map((alternative) => this.where(alternative)).join(' OR ') || 'false'})`
        : this.clause(path, wanted))
    return tests.length ? tests.map((test) => `(${test})`).join(' AND ') : 'true'
  }

  private clause(path: string, wanted: unknown): string {
    const field = path === '_id' ? 'to_jsonb(id)' : fieldSql(path)
    if (!(wanted instanceof Condition)) {
      return path === '_id' ? `id = ${this.value(wanted)}` : `${field} = ${this.json(wanted)}`
    }
    const { kind, operand } = wanted
    switch (kind) {
      case 'oneOf': {
        const values = operand as unknown[]
        if (!values.length) return 'false'
        if (path === '_id') return `id IN (${values.map((value) => this.value(value)).join(', ')})`
        return `${field} IN (${values.map((value) => this.json(value)).join(', ')})`
      }
      case 'not':
        return `coalesce(${field}, 'null') <> ${this.json(operand)}`
      case 'missing':
        return `coalesce(${field}, 'null') = 'null'`
      case 'present':
        return `coalesce(${field}, 'null') <> 'null'`
      case 'containing':
        return `${field} @> ${this.json([operand])}`
      case 'from':
        return `${textSql(path)} >= ${this.value(operand)}`
      case 'before':
        return `${textSql(path)} < ${this.value(operand)}`
    }
  }
}

export const fieldSql = (path: string) => `doc #> ${pathSql(path)}`

/** Texts compare by character codes, as they do on the page. */
export const textSql = (path: string) => (path === '_id' ? 'id COLLATE "C"' : `(doc #>> ${pathSql(path)}) COLLATE "C"`)

export const orderSql = (path: string, descending: boolean) => {
  const direction = descending ? 'DESC' : 'ASC'
  return `coalesce(${textSql(path)}, '') ${direction}, id COLLATE "C" ${direction}`
}

function pathSql(path: string): string {
  if (!/^\w+(\.\w+)*$/.test(path)) throw new Error(`Not a field: ${path}`)
  return `'{${path.replaceAll('.', ',')}}'`
}

/**
 * The documents of a collection as a table to take fields from. A large one is stored compressed, and each look at a
 * field would unpack it again: here it is unpacked once.
 */
export const unpacked = (collection: string, where: string) =>
  `(SELECT id, version, doc || '{}' AS doc FROM "${collection}" WHERE ${where} OFFSET 0) AS "${collection}"`

interface Tree {
  [key: string]: Tree | string
}

/** The SQL that takes the fields out of `doc`, so that large documents are not read for the sake of a name. */
export function pickSql(fields?: Fields): string {
  if (!fields) return 'doc'
  const tree: Tree = { _id: 'to_jsonb(id)' }
  for (const path of fields) {
    const keys = path.split('.')
    const last = keys.pop()!
    let place = tree
    for (const key of keys) place = (place[key] ??= {}) as Tree
    place[last] = fieldSql(path)
  }
  return `jsonb_strip_nulls(${treeSql(tree)})`
}

function treeSql(tree: Tree): string {
  const entries = Object.entries(tree)
    .map(([key, value]) => `'${key}', ${typeof value === 'string' ? value : treeSql(value)}`)
  return `jsonb_build_object(${entries.join(', ')})`
}
