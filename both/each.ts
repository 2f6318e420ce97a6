/** Returns a record with a value for each of `keys`. */
export const each = <Place extends string, Value>(
  places: readonly Place[],
  valueOf: (place: Place, index: number) => Value,
) => Object.fromEntries(places.map((place, index) => [place, valueOf(place, index)])) as Record<Place, Value>
