import { people } from '../faces.mjs'
import { joints } from '../people/body.mjs'
import { add, cross, distance, dot, minus, unit, viewpoint } from '../people/space.mjs'
import { person } from '../photos/scene.mjs'
import { backdrop } from '../photos/scenes.mjs'

const shorts = '#2b323a'
const trained = [
  { ...people.ana, top: '#0f7558', shorts }, { ...people.leo, top: '#fb9220', shorts, shoes: '#0f7558' }, people.hugo,
]
/** Pixels of the rendered picture. It is shown smaller, for smooth edges. */
const size = [1200, 675]

/**
 * Returns the scenes for both pictures of an exercise, from one viewpoint. The first picture leaves room for the
 * movement to the second. The second is as close as possible, since small pictures in lists show that one.
 */
export function drawExercise({ view, above = 11, tools = [], underhand, start, end, person: who, ground }) {
  const viewer = viewpoint(view, above)
  const scenes = [start, end].map((pose) => {
    const body = joints(pose)
    const used = [...tools, ...(pose.tools ?? [])].flatMap((tool) => tool(body))
    const held = { rightGrip: heldBy(body.right, used), leftGrip: heldBy(body.left, used) }
    const { things, heads } = person({ looks: trained[who], pose: { ...held, underhand, ...pose }, turn: 90 })
    return { body, heads, things: [...things, ...used] }
  })
  const shot = { size, shots: 1, room: backdrop(viewer, ground) }
  return {
    pictures: scenes.map(({ things, heads }, at) =>
      ({ things, heads, ...framing(scenes.slice(at).flatMap(outlineOf), viewer), ...shot })),
    missed: scenes.flatMap(({ body }) => body.missed),
  }
}

/** Returns the direction of the thickest rod that passes through a hand, if there is one. */
const heldBy = ({ hand }, things) => things.filter(({ kind }) => kind === 0)
  .flatMap(({ parts }) => parts)
  .filter(([[from, radius], [to]]) => radius < 2.3 && isOn(hand, from, to))
  .sort(([[, one]], [[, other]]) => other - one)
  .map(([[from], [to]]) => minus(to, from))[0]

function isOn(point, from, to) {
  const way = minus(to, from)
  const share = Math.min(1, Math.max(0, dot(minus(point, from), way) / dot(way, way)))
  return distance(point, add(from, way, share)) < 3
}

/** Returns balls that enclose everything in a scene. */
const outlineOf = ({ things, heads }) => [
  ...things.flatMap(({ kind, parts }) => kind === 1 ? corners(parts[0]).map((point) => [point, 0]) : parts.flat()),
  ...heads.map(({ middle }) => [middle, 14]),
]
const corners = ([[middle], [half]]) => [-1, 1].flatMap((x) => [-1, 1].flatMap((y) => [-1, 1].map((z) =>
  add(middle, [half[0] * x, half[1] * y, half[2] * z]))))

const away = 1400
/** The filled width and height of a picture, as shares of its height. Tiles show only the middle of it, at 4 : 3. */
const filled = [1.3, 0.925]
const closest = 135

/** Zooms in until everything just fits, but not beyond `closest`: a person who lies down would look like a giant. */
function framing(outline, viewer) {
  const aside = unit([viewer[2], 0, -viewer[0]])
  const axes = [aside, cross(viewer, aside)]
  let aim = [0, 0, 0]
  let measures
  // Nearer things look larger, so the middle is found step by step.
  for (let step = 0; step < 4; step++) {
    const seen = outline.map(([point, radius]) => {
      const way = minus(point, aim)
      const larger = away / (away - dot(way, viewer))
      return [axes.map((axis) => dot(way, axis) * larger), radius * larger]
    })
    const edges = axes.map((_, at) => [-1, 1].map((side) =>
      side * Math.max(...seen.map(([point, radius]) => side * point[at] + radius))))
    measures = edges.map(([low, high]) => high - low)
    aim = edges.reduce((from, [low, high], at) => add(from, axes[at], (low + high) / 2), aim)
  }
  const height = Math.max(closest, ...measures.map((measure, at) => measure / filled[at]))
  return { eye: add(aim, viewer, away), aim, zoom: away / height }
}
