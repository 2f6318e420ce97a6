/** Splits a list into groups. A thousand large documents in one statement take several times as long as in many. */
export const inGroups = <T>(all: readonly T[], size = 50): T[][] =>
  Array.from({ length: Math.ceil(all.length / size) }, (_, group) => all.slice(group * size, (group + 1) * size))
