/** The fields that a session's editor changes. The fields of a group depend on each other, and are saved together. */
export const sessionParts = [
  ['title'], ['details'], ['duration'], ['limit'],
  ['day', 'date', 'timeZone'],
  ['sessionType', 'source', 'joinURL'],
  ['public', 'tags'],
] as const
