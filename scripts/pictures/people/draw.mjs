import { bodyParts } from './body.mjs'
import { drawHead } from './head.mjs'
import { add, hull, minus, overlap, round } from './space.mjs'

/** Colours are properties, as `--top`; what is darker than that is mixed from it. */
const usual = { shorts: '#2b323a', shoes: '#fb9220', socks: '#fff', sole: '#fff' }
const darker = (colour, share) => `color-mix(in oklab, ${colour}, #1b1630 ${share}%)`
const skin = (share) => `color-mix(in oklab, var(--skin), var(--shade) ${share}%)`
const cloth = (colour) => [colour, darker(colour, 9), darker(colour, 17), darker(colour, 25)]
/** From light to dark: a part and its shade, then the same for the arm and the leg that are farther away. */
const paints = {
  top: cloth('var(--top)'),
  ...Object.fromEntries(Object.entries(usual).map(([tone, colour]) => [tone, cloth(`var(--${tone}, ${colour})`)])),
  skin: ['var(--skin)', skin(45), 'var(--shade)', darker('var(--shade)', 9)],
  neck: [skin(70), skin(70)],
}

/** What is seen of somebody and of what he trains with, from behind to the front. */
export const drawScene = (body, tools, from) =>
  [...bodyParts(body), ...tools].flatMap((part) => seen(part, from)).toSorted((a, b) => a.near - b.near)

function seen(part, from) {
  const { head, looks, balls, at, over = [], order = 0 } = part
  if (looks && from.nearness(looks) <= 0.001) return []
  if (head) {
    const shapes = drawHead(head, from)
    const outline = hull(shapes.filter(({ shown }) => !shown).flatMap((shape) => shape.outline))
    // A face shows unless it is turned away.
    return [{ outline, shapes, near: from.nearness(at) + Math.sign(from.level(head.head[0]) + 0.4), moves: true }]
  }
  const outline = hull(balls.flatMap(([point, radius]) =>
    (radius ? round(from.flat(point), radius) : [from.flat(point)])))
  const own = at ? from.nearness(at) : balls.reduce((sum, [point]) => sum + from.nearness(point), 0) / balls.length
  const near = Math.max(own, ...over.map((point) => from.nearness(point) + 2.4)) + order
  return [{ outline, near, moves: order > -20, shapes: painted(part, outline, from) }]
}

function painted({ tone, fill, edge, balls, side, along = [balls[0][0], balls.at(-1)[0]] }, outline, from) {
  if (fill) return [{ fill, outline, edge }]
  const isFar = side && from.level(side[0]) < from.level(side[1]) - 3
  const [light, shade] = paints[tone].slice(isFar ? 2 : 0)
  const deep = 0.34 * Math.min(...balls.map(([, radius]) => radius), 8)
  return [{ fill: shade, outline }, { fill: light, outline: lit(outline, deep, along.map(from.flat)) }]
}

/** The side of a part on which the light falls, from the upper left. Its ends stay whole, since other parts follow. */
function lit(outline, deep, [from, to]) {
  const [x, y] = minus(to, from)
  const length = Math.hypot(x, y)
  const across = length < 3 ? [-1, 0] : [-y / length, x / length]
  const side = across[0] + 0.4 * across[1] < 0 ? 1 : -1
  return overlap(outline, outline.map((point) => add(point, across, side * deep)))
}

export const path = (outline, end = 'z') =>
  `M${outline.map((point) => point.map((value) => value.toFixed(1)).join(' ')).join('L')}${end}`
const rim = 'stroke="#fff" stroke-opacity=".55" stroke-width="1.1"'

/** What is `shown` under a name has a property of that name, which says whether it is drawn. */
function markup({ outline, fill, stroke, width, edge, shown, usually, closed, opacity = 1 }) {
  const look = stroke
    ? `fill="none" stroke="${stroke}" stroke-width="${width}" stroke-linecap="round" stroke-linejoin="round"`
    : `fill="${fill}" ${edge ? rim : ''}`
  const display = shown ? `style="display: var(--${shown}, ${usually ? 'inline' : 'none'})"` : ''
  return `<path d="${path(outline, stroke && !closed ? '' : 'z')}" ${look} opacity="${opacity}" ${display}/>`
}

export const sceneMarkup = (scene) =>
  scene.flatMap(({ shapes }) => shapes.filter(({ outline }) => outline.length).map(markup)).join('')
