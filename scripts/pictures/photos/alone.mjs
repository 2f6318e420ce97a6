// Photos of single things, without a room. The things are about four times as large as in reality.
import { disc, thing } from './scene.mjs'
import { backdrop, scene } from './scenes.mjs'

export const tones = {
  white: '#fbf8f2', paper: '#ece5da', iron: '#2b323a', steel: '#b8c0c8', green: '#1f8a68', red: '#e8505b',
  orange: '#f79a3b', blue: '#4f8fd0',
}

const view = [-0.42, 0.34, 1]
export const object = (...things) => scene(backdrop(view, '#e8f2ec'), {
  size: [960, 720], shots: 3, eye: [view[0] * 900, 50 + view[1] * 900, 900], aim: [0, 50, 0], zoom: 10, isCutOut: true,
}, things)

/** A line of even thickness through these points. */
export const wire = (colour, radius, ...points) =>
  thing('round', colour, points.slice(1).map((to, at) => [[points[at], radius], [to, radius]]), 0.4)
/** An upright arc around a point. `from` and `to` are shares of a full turn. */
export const arc = (colour, radius, [x, y, z], wide, [from, to] = [0, 1]) =>
  wire(colour, radius, ...Array.from({ length: 33 }, (_, at) => {
    const angle = (from + (to - from) * at / 32) * 2 * Math.PI
    return [x + Math.cos(angle) * wide, y + Math.sin(angle) * wide, z]
  }))
/** An upright disc that faces the viewer, like a clock. */
export const facing = (colour, [x, y, z], radius, thick) => disc(colour, [x, y, z - thick], [x, y, z + thick], radius)
