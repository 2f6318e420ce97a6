// Reads the outlines of an SVG drawing as points: M, L, H, V, C, Q, S and z, in both cases.

const counts = { m: 2, l: 2, h: 1, v: 1, c: 6, q: 4, s: 4 }
const steps = 8

/** The lines of a path, each with its points. */
export function pointsOf(path) {
  const lines = []
  let [at, start, pull] = [[0, 0], [0, 0], undefined]
  for (const [, letter, rest] of path.matchAll(/([a-z])([^a-z]*)/gi)) {
    const command = letter.toLowerCase()
    const numbers = (rest.match(/-?(\d+\.?\d*|\.\d+)/g) ?? []).map(Number)
    if (command === 'z') {
      at = start
      continue
    }
    for (let from = 0; from < numbers.length; from += counts[command]) {
      const given = numbers.slice(from, from + counts[command])
      const [x, y] = letter === command ? at : [0, 0]
      if (command === 'h') given.push(letter === command ? 0 : at[1])
      if (command === 'v') given.unshift(letter === command ? 0 : at[0])
      const points = []
      for (let each = 0; each < given.length; each += 2) points.push([x + given[each], y + given[each + 1]])
      if (command === 'm' && !from) {
        start = points[0]
        lines.push([start])
      } else {
        if (command === 's') points.unshift(pull ? at.map((value, axis) => 2 * value - pull[axis]) : at)
        lines.at(-1).push(...bend([at, ...points]))
      }
      pull = 'cs'.includes(command) ? points.at(-2) : undefined
      at = points.at(-1)
    }
  }
  return lines
}

/** Points along a curve, by halving between its handles. */
function bend(handles) {
  if (handles.length === 2) return [handles[1]]
  return Array.from({ length: steps }, (_, step) => {
    const share = (step + 1) / steps
    let points = handles
    while (points.length > 1) {
      points = points.slice(1).map((to, at) => to.map((value, axis) =>
        points[at][axis] + share * (value - points[at][axis])))
    }
    return points[0]
  })
}
