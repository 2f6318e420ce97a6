import { people, styleOf } from '../faces.mjs'
import { joints } from '../people/body.mjs'
import { drawScene, path, sceneMarkup } from '../people/draw.mjs'
import { camera, hull, round } from '../people/space.mjs'

const shorts = '#2b323a'
const styles = [
  { ...people.ana, top: '#0f7558', shorts }, { ...people.leo, top: '#fb9220', shorts, shoes: '#0f7558' }, people.hugo,
].map(styleOf)

/**
 * Both pictures of a movement, from one viewpoint and in one frame, so that only the person moves between them. Behind
 * each stands the shadow of the other.
 */
export function drawExercise({ view, above, tools = [], start, end, person, ground }) {
  const from = camera(view, above)
  const bodies = [start, end].map(joints)
  const scenes = [start, end].map((pose, index) =>
    drawScene(bodies[index], [...tools, ...(pose.tools ?? [])].flatMap((tool) => tool(bodies[index])), from))
  const frame = framing(scenes.flat().flatMap(({ outline }) => outline))
  return {
    pictures: scenes.map((scene, index) => picture({
      scene, other: scenes[1 - index], shade: shade(bodies[index], from), frame, ground, style: styles[person],
    })),
    missed: bodies.flatMap(({ missed }) => missed),
  }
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

const picture = ({ scene, other, shade, frame: { scale, x, y }, ground, style }) => `
  <svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 640 360" style="${style}">
    <rect width="640" height="360" fill="${ground}"/>
    <circle cx="320" cy="174" r="150" fill="#fff" opacity=".45"/>
    <g transform="translate(${x} ${y}) scale(${scale})">
      <path d="${path(shade)}" opacity=".1"/>
      <g opacity=".08">
        ${other.filter(({ moves }) => moves).map(({ outline }) => `<path d="${path(outline)}"/>`).join('')}
      </g>
      ${sceneMarkup(scene)}
    </g>
  </svg>`
