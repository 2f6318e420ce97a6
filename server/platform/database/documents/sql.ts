import { capitals, orderSteps, searchSteps, type Step } from '@/both/platform/collation'
import { instant, readOrder } from '@/both/platform/order'
import { punctuation, type Search } from '@/both/platform/search'
import { type Clause, clauses, Condition, type Range, type Selector } from '@/both/platform/selector'
import type { Elements, Fields } from './fields'
import { expectNoList } from './history'
import type { ServerCollection } from './types'

/**
 * Translates selectors and sort orders to SQL on the column `doc`. Values become parameters. Paths come from our own
 * code and are part of the SQL.
 */
export class SqlText {
  readonly values: unknown[] = []

  /** Adds a parameter, and returns its placeholder: `$1`, `$2`… */
  value(value: unknown): string {
    this.values.push(value)
    return `$${this.values.length}`
  }

  json(value: unknown): string {
    return `${this.value(JSON.stringify(value))}::jsonb`
  }

  where<T>(selector: Selector<T>): string {
    return this.all(clauses(selector))
  }

  /** Translates clauses of a selector. With `isRough`, ranges do not check a field's type, since indexes cannot. */
  all(given: readonly Clause[], isRough = false): string {
    const tests = given.map(([path, wanted]) =>
      path === 'anyOf'
        ? `(${(wanted as Selector<unknown>[]).map((alternative) => this.where(alternative)).join(' OR ') || 'false'})`
        : this.clause(path, wanted, isRough))
    return tests.length ? tests.map((test) => `(${test})`).join(' AND ') : 'true'
  }

  private clause(path: string, wanted: unknown, isRough: boolean): string {
    expectNoList(path)
    const field = path === '_id' ? 'to_jsonb(id)' : fieldSql(path)
    if (!(wanted instanceof Condition)) {
      if (path === '_id') return `id = ${this.value(wanted)}`
      const same = `${field} = ${this.json(wanted)}`
      // The indexes of dates contain text.
      const isDate = typeof wanted === 'string' && instant.test(wanted)
      return isDate ? `${same} AND ${textSql(path)} = ${this.value(wanted)}` : same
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
      case 'all':
        return (operand as unknown[]).length ? `${field} @> ${this.json(operand)}` : 'true'
      case 'any':
        // One condition for all texts, since each access to the field decompresses the whole document.
        return `${field} ?| ARRAY(SELECT jsonb_array_elements_text(${this.json(operand)})) AND ${isSql(path, 'array')}`
      case 'range':
        return this.range(path, operand as Range, isRough)
      case 'search': {
        const { text, words } = operand as Search
        return text ? this.every(words, path === 'name' ? 'name_folded' : foldedSql(textSql(path), path)) : 'true'
      }
    }
  }

  /** Returns the condition that each word occurs in the text, in one of its forms. */
  private every(words: Search['words'], text: string, before = '', after = ''): string {
    return words
      .map((forms) => forms.map((form) => `strpos(${text}, ${this.value(before + form + after)}) > 0`).join(' OR '))
      .map((any) => `(${any})`)
      .join(' AND ')
  }

  /** Matches the documents with these ids, if they still have these versions. */
  asFound(documents: readonly { id: string; version: number }[]): string {
    const given = this.value(JSON.stringify(documents.map(({ id, version }) => [id, version])))
    return `(id, version) IN (SELECT one ->> 0, (one ->> 1)::int FROM jsonb_array_elements(${given}::jsonb) AS one)`
  }

  /** Sorts by name, but puts names closest to the search text first, like `distance` (`both/platform/search.ts`). */
  nearestFirst(search: Search): string {
    const name = "split_part(name_folded, E'\\n', 1)"
    const spaced = [...punctuation].reduce((text, mark) => `replace(${text}, '${mark}', ' ')`, name)
    // The subquery prepares each name once, and not for every word.
    return `CASE WHEN starts_with(${name}, ${this.value(search.text)}) THEN 0 ELSE (
      SELECT CASE WHEN ${this.every(search.words, 'spaced', ' ', ' ')} THEN 1
        WHEN ${this.every(search.words, 'spaced', ' ')} THEN 2 ELSE 3 END
      FROM (SELECT ' ' || ${spaced} || ' ' AS spaced OFFSET 0) AS own) END, ${orderSql('name')}`
  }

  private range(path: string, { start, end }: Range, isRough: boolean): string {
    const type = typeof (start ?? end)
    const bound = (sign: string, value: unknown) =>
      type === 'number'
        ? `${fieldSql(path)} ${sign} ${this.json(value)}`
        : `${textSql(path)} ${sign} ${this.value(value)}`
    const bounds = [start !== undefined && bound('>=', start), end !== undefined && bound('<', end)]
    return [!isRough && isSql(path, type), ...bounds].filter(Boolean).join(' AND ')
  }
}

export const fieldSql = (path: string) => `doc #> ${pathSql(path)}`

/** All fields with an index, such as "calEvents clientId". */
export const indexed = new Set<string>()

/** True if documents can be sorted without being decompressed. */
export function isOrdered(collection: ServerCollection, order: string): boolean {
  const { field } = readOrder(order)
  return field === 'name' || indexed.has(`${collection} by ${field}`)
}

/**
 * Splits a selector into the clauses that an index or a name column can answer, and those that need the document
 * itself. Ranges are in both, since indexes do not check types.
 */
export function splitClauses(collection: ServerCollection, selector: object) {
  const isFound = ([path, wanted]: Clause): boolean => {
    if (path === 'anyOf') return (wanted as object[]).every((alternative) => clauses(alternative).some(isFound))
    const kind = wanted instanceof Condition ? wanted.kind : 'same'
    if (kind === 'search') return path === 'name'
    const isIndexed = path === '_id' || indexed.has(`${collection} ${path}`)
    return isIndexed && !['not', 'missing', 'present'].includes(kind)
  }
  const isRange = ([, wanted]: Clause) => wanted instanceof Condition && wanted.kind === 'range'
  const all = clauses(selector)
  return { finding: all.filter(isFound), sifting: all.filter((clause) => !isFound(clause) || isRange(clause)) }
}

/** Texts are compared by character codes, as on the page. */
export const textSql = (path: string) => (path === '_id' ? 'id COLLATE "C"' : `(doc #>> ${pathSql(path)}) COLLATE "C"`)

const isSql = (path: string, type: string) => `jsonb_typeof(${fieldSql(path)}) = '${type}'`

/** Translates the steps of `both/platform/collation.ts` to SQL. */
function stepsSql(text: string, steps: Step[]): string {
  const small = capitals.map((letter) => letter.toLowerCase())
  return steps.reduce(
    (text, [pattern, replacement]) => `regexp_replace(${text}, '${pattern}', '${replacement.replace('$', '\\')}', 'g')`,
    `translate(normalize(${text}, NFD), '${capitals.join('')}', '${small.join('')}')`,
  )
}

const foldedSql = (text: string, path: string) =>
  `CASE WHEN ${isSql(path, 'string')} THEN ${stepsSql(text, searchSteps)} END`

/** The name, with the other names under which people search for it. */
const namesSql = `(${textSql('name')} || coalesce(E'\\n' || ${textSql('otherNames')}, ''))`

const sortKeySql = (path: string) => `CASE WHEN (${isSql(path, 'string')}) IS NOT TRUE THEN ''
  WHEN ${textSql(path)} ~ '${instant.source}' THEN ${textSql(path)} ELSE ${stepsSql(textSql(path), orderSteps)} END`

/** Translates the order of `both/platform/order.ts` to SQL. */
export function orderSql(order: string): string {
  const { field, descending } = readOrder(order)
  const number = `(CASE WHEN ${isSql(field, 'number')} THEN (${fieldSql(field)})::float8 ELSE '-Infinity' END)`
  const keys = field === 'name' ? ['name_order'] : [number, `(${sortKeySql(field)}) COLLATE "C"`]
  return [...keys, 'id COLLATE "C"'].map((key) => `${key} ${descending ? 'DESC' : 'ASC'}`).join(', ')
}

/** As functions, these expressions are prepared once and not at every write. */
export const nameFunctionsSql = Object.entries({
  korvana_folded: foldedSql(namesSql, 'name'), korvana_order: sortKeySql('name'),
})
  .map(([name, expression]) => `CREATE OR REPLACE FUNCTION ${name}(doc jsonb) RETURNS text IMMUTABLE
    LANGUAGE plpgsql AS $body$ BEGIN RETURN ${expression}; END $body$`)

/**
 * Generated columns for searching and sorting by `name`, which happens at every key that is pressed in a library.
 * Existing ones are left alone: `ALTER TABLE` would lock out the other processes.
 */
export const nameColumnsSql = (collection: string) => `DO $do$ BEGIN
  IF NOT EXISTS (SELECT FROM pg_attribute WHERE attrelid = '"${collection}"'::regclass AND attname = 'name_order') THEN
    ALTER TABLE "${collection}"
      ADD name_folded text COLLATE "C" GENERATED ALWAYS AS (korvana_folded(doc)) STORED,
      ADD name_order text COLLATE "C" GENERATED ALWAYS AS (korvana_order(doc)) STORED;
  END IF;
END $do$`

function pathSql(path: string): string {
  if (!/^\w+(\.\w+)*$/.test(path)) throw new Error(`Not a field: ${path}`)
  return `'{${path.replaceAll('.', ',')}}'`
}

/**
 * Moves all histories back into `doc`, for an older version that does not know them: it would show clients without
 * photos, and delete the files as unused.
 */
export const togetherSql = (collection: string) => `UPDATE "${collection}" SET version = version + 1,
  doc = korvana_whole(doc, history, ARRAY(SELECT jsonb_object_keys(history))), history = NULL, history_key = NULL
  WHERE history IS NOT NULL`

/**
 * Adds the columns for a document's history (`history.ts`). The trigger is for a return to an older version. At its
 * start that version deletes from `updates`, and the trigger runs even if no row is deleted.
 */
export const historyColumnsSql = (collection: string) => `DO $do$ BEGIN
  IF NOT EXISTS (SELECT FROM pg_attribute WHERE attrelid = '"${collection}"'::regclass AND attname = 'history') THEN
    ALTER TABLE "${collection}" ADD history jsonb, ADD history_key text;
    CREATE OR REPLACE FUNCTION korvana_put_together() RETURNS trigger LANGUAGE plpgsql AS $body$ BEGIN
      ${togetherSql(collection)};
      RETURN NULL;
    END $body$;
    CREATE TRIGGER "put together" BEFORE DELETE ON updates EXECUTE FUNCTION korvana_put_together();
  END IF;
END $do$`

export const wholeFunctionSql = `CREATE OR REPLACE FUNCTION korvana_whole(doc jsonb, history jsonb, records text[])
  RETURNS jsonb IMMUTABLE LANGUAGE plpgsql AS $body$ BEGIN
    RETURN doc || (SELECT coalesce(jsonb_object_agg(key, (doc -> key) || value), '{}') FROM jsonb_each(history)
      WHERE key = ANY(records));
  END $body$`

/** Returns SQL that decompresses a document only once. Only `records` include their history, which takes longest. */
export const documentSql = (records: readonly string[]) => (records.length
  ? `CASE WHEN history IS NULL THEN doc || '{}' ELSE korvana_whole(doc, history, '{${records.join()}}') END`
  : `(doc || '{}')`)

/**
 * Returns a subquery for the documents of a collection. Large ones are stored compressed, and are decompressed here
 * once, instead of at each access to a field.
 */
export const unpacked = (collection: string, where: string, grown: readonly string[]) =>
  `(SELECT id, version, ${documentSql(grown)} AS doc FROM "${collection}" WHERE ${where} OFFSET 0)
  AS "${collection}"`

/**
 * True in the first 20 ms after a statement has asked this for the first time. Later documents are not started, so that
 * others get their turn. Their time cannot be estimated: text that repeats itself is stored in a hundredth of its
 * length.
 */
export const isInTime = `clock_timestamp() < (SELECT clock_timestamp() + interval '20 ms')`

/** Like `unpacked`, but `doc` is null for the documents for which there was no time. */
export function unpackedInTime(collection: string, where: string, hasHistory: boolean): string {
  const history = hasHistory ? ', history' : ''
  return `(SELECT id, version, CASE WHEN ${isInTime} THEN ${documentSql([])} END AS doc${history}
  FROM (SELECT id, version, doc${history} FROM "${collection}" WHERE ${where} OFFSET 0) AS found
  OFFSET 0) AS "${collection}"`
}

interface Tree {
  [key: string]: Tree | string
}

/** Returns an SQL expression for these fields of `doc`, so that a name does not bring a large document with it. */
export function pickSql(sql: SqlText, fields?: Fields): string {
  if (!fields) return 'doc'
  if (!fields.every((field) => typeof field === 'string')) return pickEachSql(sql, fields)
  // Cached, since our code has only a few lists of paths and uses them again and again.
  const paths = fields.join()
  if (!pickedBefore.has(paths)) pickedBefore.set(paths, pickEachSql(sql, fields))
  return pickedBefore.get(paths)!
}

const pickedBefore = new Map<string, string>()

function pickEachSql(sql: SqlText, fields: Fields): string {
  const places = fields.map((field): [string, string] =>
    (typeof field === 'string' ? [field, fieldSql(field)] : [field.list, elementsSql(sql, field)]))
  return `jsonb_strip_nulls(${treeSql(treeOf([['_id', 'to_jsonb(id)'], ...places]))})`
}

/** Returns SQL for these lists of a history as text. One large `jsonb` would take five times as long to build. */
export const listsSql = (lists: string[]): string =>
  `${treeSql(treeOf(lists.map((list) => [list, `history #> ${pathSql(list)}`])), 'json')}::text`

function treeOf(places: [path: string, sql: string][]): Tree {
  const tree: Tree = {}
  for (const [path, sql] of places) {
    const keys = path.split('.')
    const last = keys.pop()!
    let place = tree
    for (const key of keys) place = (place[key] ??= {}) as Tree
    place[last] = sql
  }
  return tree
}

/** Returns SQL for the shown elements of a list. Each of them is called `doc`, as selectors expect. */
function elementsSql(sql: SqlText, shown: Elements): string {
  const element = 'own' in shown ? `CASE WHEN doc = ${sql.json(shown.own)} THEN doc ELSE '""' END` : 'doc'
  const all = `coalesce(nullif(${fieldSql(shown.list)}, 'null'), '[]')`
  return `(SELECT coalesce(jsonb_agg(${element} ORDER BY place), '[]')
    FROM jsonb_array_elements(${all}) WITH ORDINALITY AS element(doc, place)
    WHERE ${'own' in shown ? 'true' : sql.where(shown.which)})`
}

function treeSql(tree: Tree, type = 'jsonb'): string {
  const entries = Object.entries(tree)
    .map(([key, value]) => `'${key}', ${typeof value === 'string' ? value : treeSql(value, type)}`)
  return `${type}_build_object(${entries.join(', ')})`
}
