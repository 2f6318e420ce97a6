/** What a trainer writes of a live session. The fields of one part hold only together, and are changed together. */
export const sessionParts = [
  ['title'], ['details'], ['duration'], ['limit'],
  ['day', 'date', 'timeZone'],
  ['sessionType', 'source', 'joinURL'],
  ['public', 'tags'],
] as const
