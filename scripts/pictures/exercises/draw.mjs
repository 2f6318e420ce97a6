import { people } from '../faces.mjs'
import { joints } from '../people/body.mjs'
import { add, camera, unit } from '../people/space.mjs'
import { person } from '../photos/scene.mjs'
import { backdrop } from '../photos/scenes.mjs'

const shorts = '#2b323a'
const trained = [
  { ...people.ana, top: '#0f7558', shorts }, { ...people.leo, top: '#fb9220', shorts, shoes: '#0f7558' }, people.hugo,
]
const size = [720, 405]

/**
 * Both scenes of a movement, from one viewpoint and in one frame, so that only the person moves between them.
 */
export function drawExercise({ view, above = 11, tools = [], start, end, person: who, ground }) {
  const from = camera(view, above)
  const scenes = [start, end].map((pose) => {
    const body = joints(pose)
    const { things, heads } = person({ looks: trained[who], pose, turn: 90 })
    return { body, heads, things: [...things, ...[...tools, ...(pose.tools ?? [])].flatMap((tool) => tool(body))] }
  })
  const frame = framing(scenes.flatMap(({ things, heads }) => outlineOf(things, heads, from)))
  return {
    pictures: scenes.map(({ things, heads }) =>
      ({ things, heads, ...viewOf(from, frame), room: backdrop(from.viewer, ground) })),
    missed: scenes.flatMap(({ body }) => body.missed),
  }
}

const outlineOf = (things, heads, from) => [
  ...things.flatMap(({ kind, parts }) => kind === 1 ? corners(parts[0]).map((point) => [from.flat(point), 0])
    : parts.flat().map(([point, radius]) => [from.flat(point), radius])),
  ...heads.map(({ middle }) => [from.flat(middle), 14]),
]
const corners = ([[middle], [half]]) => [-1, 1].flatMap((x) => [-1, 1].flatMap((y) => [-1, 1].map((z) =>
  add(middle, [half[0] * x, half[1] * y, half[2] * z]))))

/** As large as it can be, but nobody is a giant for lying low. Below is room for the marks of the slides. */
function framing(outline) {
  const [left, top] = [0, 1].map((axis) => Math.min(...outline.map(([point, radius]) => point[axis] - radius)))
  const [right, bottom] = [0, 1].map((axis) => Math.max(...outline.map(([point, radius]) => point[axis] + radius)))
  const scale = Math.min(2.3, 296 / (bottom - top), 580 / (right - left))
  const spare = 296 - scale * (bottom - top)
  return { scale, x: (left + right) / 2, y: bottom - (133 - spare * 0.38) / scale }
}

const distance = 1400
function viewOf(from, { scale, x, y }) {
  const [ahead, , aside] = from.viewer
  const aim = add([0, y / from.flat([0, 1, 0])[1], 0], unit([aside, 0, -ahead]), x)
  return { eye: add(aim, from.viewer, distance), aim, zoom: distance * scale / 360, size, shots: 6 }
}
