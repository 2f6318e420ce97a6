// People drawn from their joints. A limb is a chain of circles [x, y, radius], each joined to the next by its outer
// tangents, so that thighs taper into calves. Each part names what it shows; where a figure is used, the properties
// --skin, --shade (skin farther away), --hair, --top, --shorts, --dark (shorts farther away) and --shoes colour it.

const mirrored = (part) => [part[0], part.slice(1).map(([x, y, r]) => [400 - x, y, r])].flat(1)
const both = (parts) => parts.flatMap((part) => [part, mirrored(part)])

/** Somebody standing, seen from the front; a girth of 1 is athletic. */
const standing = (girth = 1) => [
  ...both([
    ['skin', [178, 222, 22], [175, 306, 17 * girth], [177, 392, 10]],
    ['shoes', [177, 400, 11], [168, 408, 9]],
    ['shorts', [180, 212, 25 * girth], [175, 268, 23 * girth]],
    ['skin', [162, 120, 17], [142 - 8 * (girth - 1), 182, 12], [130, 238, 8], [127, 250, 10]],
  ]),
  ['skin', [200, 84, 12], [200, 104, 14]],
  ...both([
    ['top', [168, 117, 19], [200, 114, 18]],
    ['top', [176, 122, 26], [185 - 14 * (girth - 1), 176, 21 * girth], [183, 206, 23 * girth]],
    ['top', [162, 120, 18.5], [154, 144, 16.5]],
  ]),
  ['top', [200, 128, 30], [200, 206, 28 * girth]],
]

const figures = {
  runner: {
    head: [264, 58, 26, 'right'],
    parts: [
      ['shade', [214, 134, 17], [146, 166, 13], [104, 218, 8], [98, 231, 10]],
      ['shade', [150, 308, 20], [140, 322, 19], [54, 352, 10]],
      ['shoes', [50, 354, 11], [34, 380, 9]],
      ['dark', [190, 250, 28], [156, 300, 24]],
      ['skin', [250, 266, 23], [284, 268, 21], [266, 356, 11]],
      ['shoes', [267, 362, 12], [298, 370, 9]],
      ['shorts', [198, 250, 31], [258, 265, 25]],
      ['skin', [248, 90, 11], [228, 120, 18]],
      ['top', [224, 136, 33], [206, 190, 25], [196, 240, 29]],
      ['skin', [226, 134, 20], [268, 196, 14], [322, 160, 9], [331, 152, 11]],
      ['top', [226, 134, 21], [244, 161, 18.5]],
    ],
  },
  lifter: {
    head: [200, 100, 25],
    parts: [
      ...both([
        ['skin', [180, 266, 26], [150, 336, 19], [146, 404, 11]],
        ['shoes', [145, 410, 12], [130, 418, 9]],
        ['shorts', [182, 256, 28], [162, 308, 24]],
        ['skin', [172, 168, 19], [112, 136, 14], [104, 74, 9], [104, 58, 11]],
      ]),
      ['skin', [200, 128, 12], [200, 152, 15]],
      ...both([
        ['top', [176, 170, 21], [200, 166, 18]],
        ['top', [178, 176, 27], [187, 224, 22], [184, 250, 24]],
        ['top', [172, 168, 20.5], [150, 156, 18]],
      ]),
      ['top', [200, 180, 30], [200, 250, 28]],
    ],
  },
  standing: { head: [200, 52, 25], parts: standing() },
  fuller: { head: [200, 52, 27], parts: standing(1.45) },
  profile: {
    head: [206, 52, 25, 'right'],
    parts: [
      ['skin', [202, 240, 24], [204, 306, 18], [196, 392, 10]],
      ['shoes', [197, 400, 12], [224, 407, 9]],
      ['shorts', [200, 214, 28], [203, 268, 24]],
      ['skin', [200, 82, 12], [198, 106, 16]],
      ['top', [200, 126, 29], [201, 176, 23], [200, 206, 27]],
      ['skin', [198, 122, 17], [192, 184, 13], [206, 238, 8], [209, 250, 10]],
      ['top', [198, 122, 19], [195, 148, 17]],
    ],
  },
  trainer: {
    head: [204, 50, 25, 'left'],
    parts: [
      ...both([
        ['shorts', [180, 212, 25], [178, 306, 19], [178, 386, 14]],
        ['shoes', [177, 402, 12], [164, 408, 9]],
      ]),
      ['skin', [238, 122, 17], [266, 184, 13], [214, 196, 9], [204, 194, 10]],
      ['skin', [202, 84, 12], [200, 104, 14]],
      ...both([
        ['top', [168, 117, 19], [200, 114, 18]],
        ['top', [176, 122, 26], [184, 176, 22], [182, 214, 24]],
      ]),
      ['top', [200, 128, 30], [200, 212, 28]],
      ['top', [238, 121, 18.5], [264, 178, 15.5]],
      ['skin', [264, 182, 13], [216, 196, 9], [202, 192, 10]],
      ['skin', [162, 120, 17], [108, 140, 12], [66, 102, 8], [56, 92, 9]],
      ['top', [162, 120, 18.5], [126, 134, 16]],
    ],
  },
}

const round = (value) => Math.round(value * 10) / 10

/** The four-cornered piece between two joints; the joints themselves are drawn as circles. */
function bone([x1, y1, r1], [x2, y2, r2]) {
  const along = Math.atan2(y2 - y1, x2 - x1)
  const lean = Math.acos(Math.max(-1, Math.min(1, (r1 - r2) / Math.hypot(x2 - x1, y2 - y1))))
  const touch = (x, y, r, side) =>
    `${round(x + r * Math.cos(along + side * lean))} ${round(y + r * Math.sin(along + side * lean))}`
  const there = `M${touch(x1, y1, r1, 1)}L${touch(x2, y2, r2, 1)}`
  const back = `${touch(x2, y2, r2, -1)} ${touch(x1, y1, r1, -1)}`
  return `<path d="${there} ${back}z"/>`
}

const drawPart = ([tone, ...joints]) => `<g style="fill: var(--${tone})">${joints
  .map(([x, y, r], at) => `<circle cx="${x}" cy="${y}" r="${r}"/>${at ? bone(joints[at - 1], joints[at]) : ''}`)
  .join('')}</g>`

/** A face without features; the hair shows on the side that is turned away. */
function drawHead([x, y, r, facing]) {
  const turn = { left: 1, right: -1 }[facing] ?? 0
  return `
    <ellipse cx="${x + turn * r * 0.2}" cy="${y - r * 0.16}" rx="${r * 1.1}" ry="${r * 1.16}"
      style="fill: var(--hair)"/>
    <ellipse cx="${x - turn * r * 0.1}" cy="${y + r * 0.22}" rx="${r * 0.88}" ry="${r * 0.98}"
      style="fill: var(--skin)"/>`
}

const drawFigure = ([name, { head, parts }]) => `
  <symbol id="${name}" viewBox="0 0 400 440" overflow="visible">
    ${parts.map(drawPart).join('')}${drawHead(head)}
  </symbol>`

export const figureShapes =
  `<svg class="shapes" xmlns="http://www.w3.org/2000/svg">${Object.entries(figures).map(drawFigure).join('')}</svg>`
