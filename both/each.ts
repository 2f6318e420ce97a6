/** Returns a record with a value for each of `keys`. */
export const each = <Key extends string, Value>(
  keys: readonly Key[],
  valueOf: (key: Key, index: number) => Value,
) => Object.fromEntries(keys.map((key, index) => [key, valueOf(key, index)])) as Record<Key, Value>
