import { bodyParts, joints } from './body.mjs'
import { camera, hull, round } from './space.mjs'

const people = [
  { skin: '#eab08a', shade: '#cf9068', hair: '#4a2c20', top: '#0f7558', far: '#0b5b45' },
  { skin: '#b97a54', shade: '#986041', hair: '#1d1715', top: '#fb9220', far: '#d9770c' },
  { skin: '#f3c6a5', shade: '#d9a683', hair: '#c0713a', top: '#6369d1', far: '#4b50b0' },
]
const clothes = { shorts: '#2b323a', dark: '#171c21', shoes: '#fff', sole: '#8d98a5' }
/** The tones of the arm and the leg that are farther away. */
const farther = { skin: 'shade', top: 'far', shorts: 'dark' }

/**
 * Both pictures of a movement, from one viewpoint and in one frame, so that only the person moves between them. Behind
 * each stands the shadow of the other.
 */
export function drawExercise({ view, above, tools = [], start, end, person, ground }) {
  const from = camera(view, above)
  const colours = { ...people[person % people.length], ...clothes }
  const bodies = [start, end].map(joints)
  const scenes = [start, end].map((pose, index) => {
    const held = [...tools, ...(pose.tools ?? [])].flatMap((tool) => tool(bodies[index]))
    return [...bodyParts(bodies[index]), ...held].flatMap((part) => seen(part, from, colours))
      .toSorted((a, b) => a.near - b.near)
  })
  const frame = framing(scenes.flat().flatMap(({ outline }) => outline))
  return {
    pictures: scenes.map((scene, index) =>
      picture({ scene, other: scenes[1 - index], shade: shade(bodies[index], from), frame, ground })),
    missed: bodies.flatMap(({ missed }) => missed),
  }
}

function seen({ tone, fill, balls, order = 0, edge, looks, front, at, side }, from, colours) {
  if (looks && from.nearness(looks) <= 0.001) return []
  const outline = balls.flatMap(([point, radius]) => (radius ? round(from.flat(point), radius) : [from.flat(point)]))
  const near = at ? from.nearness(at) : balls.reduce((sum, [point]) => sum + from.nearness(point), 0) / balls.length
  const isFar = side && from.level(side[0]) < from.level(side[1]) - 3
  // A face shows unless it is turned away.
  const turn = front ? Math.sign(from.level(front) + 0.4) : 0
  return [{
    outline: hull(outline), near: near + order + turn, edge, moves: order > -20,
    fill: fill ?? colours[isFar ? farther[tone] ?? tone : tone],
  }]
}

/** As large as it can be, but nobody is a giant for lying low. Below is room for the marks of the slides. */
function framing(outline) {
  const [xs, ys] = [0, 1].map((axis) => outline.map((point) => point[axis]))
  const [left, right, top, bottom] = [Math.min(...xs), Math.max(...xs), Math.min(...ys), Math.max(...ys)]
  const scale = Math.min(2.3, 296 / (bottom - top), 580 / (right - left))
  const spare = 296 - scale * (bottom - top)
  return { scale, x: 320 - scale * (left + right) / 2, y: 313 - spare * 0.38 - scale * bottom }
}

/** What a body darkens of the floor. */
function shade({ seat, top, right, left }, from) {
  const above = [seat, top, right.knee, right.ankle, left.knee, left.ankle]
  return hull(above.flatMap(([x, , z]) => round(from.flat([x, 0, z]), 18, 18 * from.sink)))
}

const path = (outline) => `M${outline.map((point) => point.map((value) => value.toFixed(1)).join(' ')).join('L')}z`
const rim = 'stroke="#fff" stroke-opacity=".55" stroke-width="1.1"'

const picture = ({ scene, other, shade, frame: { scale, x, y }, ground }) => `
  <svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 640 360">
    <rect width="640" height="360" fill="${ground}"/>
    <circle cx="320" cy="174" r="150" fill="#fff" opacity=".45"/>
    <g transform="translate(${x} ${y}) scale(${scale})">
      <path d="${path(shade)}" opacity=".1"/>
      <g opacity=".08">
        ${other.filter(({ moves }) => moves).map(({ outline }) => `<path d="${path(outline)}"/>`).join('')}
      </g>
      ${scene.map(({ outline, fill, edge }) =>
        `<path d="${path(outline)}" fill="${fill}" ${edge ? rim : ''}/>`).join('')}
    </g>
  </svg>`
