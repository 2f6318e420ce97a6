import { readFileSync } from 'node:fs'
import { around } from './scene.mjs'

const read = (name) => readFileSync(new URL(name, import.meta.url), 'utf8')
const withNumbers = (source, numbers) =>
  Object.entries(numbers).reduce((text, [name, number]) => text.replaceAll(name, number), source)

/** Converts a colour to linear light, which can be added up. */
const light = (colour) => [1, 3, 5].map((at) => (parseInt(colour.slice(at, at + 2), 16) / 255) ** 2.2)

const level = [[1, 0, 0], [0, 1, 0], [0, 0, 1]]
/** A placeholder for scenes without people, far below the ground. */
const nobody = { middle: [0, -1e4, 0], axes: level, skin: '#000000', hair: '#000000', cut: 0 }

/** Renders a scene in a page of the browser, as a data URL. With `isCutOut`, the room is transparent. */
export function photograph(page, { things, heads: people, size, shots = 6, eye, aim, zoom, room, isCutOut = false }) {
  const heads = people.length ? people : [nobody]
  let at = 0
  const spans = things.map(({ parts, kind }) => [at, (at += parts.length), kind])
  const floats = {
    around: [4, things.flatMap((thing) => around(thing).flat())],
    looks: [4, things.flatMap(({ colour, gloss }) => [...light(colour), gloss])],
    parts: [4, things.flatMap(({ parts }) => parts.flat(3))],
    skulls: [3, heads.flatMap(({ middle }) => middle)],
    skins: [3, heads.flatMap(({ skin }) => light(skin))],
    hairs: [3, heads.flatMap(({ hair }) => light(hair))],
    brows: [3, heads.flatMap(({ hair, brows = hair }) => light(brows))],
    eye: [3, eye],
    aim: [3, aim],
    sunWay: [3, unitOf(room.sunWay)],
    sunColour: [3, light(room.sun).map((value) => value * room.strength)],
    sky: [3, light(room.sky).map((value) => value * room.glow)],
    wallColour: [3, light(room.wall)],
    floorColour: [3, light(room.floor)],
    boards: [1, [room.boards ?? 14]],
    panes: [4, room.panes],
    front: [3, room.front ?? [0, 0, 1]],
    behind: [1, [room.behind ?? 130]],
    bend: [1, [room.bend ?? 0.01]],
    size: [2, size],
    zoom: [1, [zoom]],
  }
  return page.evaluate(develop, {
    camera: withNumbers(read('camera.glsl'), capacity(things.length, at, heads.length)),
    film: withNumbers(read('develop.glsl'), { REACH: Math.ceil(size[1] / 80) }),
    floats, spans: spans.flat(), turns: heads.flatMap(({ axes }) => axes.flat()), cuts: heads.map(({ cut }) => cut),
    size, isCutOut, counts: { shots, things: things.length, heads: heads.length },
  })
}

/** The sizes of the shader's arrays. They are rounded up, so that many scenes can use the same shader. */
const capacity = (things, parts, heads) =>
  ({ THINGS: Math.ceil(things / 40) * 40, PARTS: Math.ceil(parts / 160) * 160, HEADS: heads })

const unitOf = (way) => way.map((value) => value / Math.hypot(...way))

/**
 * Runs in the page. It renders strip by strip, since a whole picture would block the graphics process for too long. The
 * shaders are compiled once for all scenes of the same size and capacity.
 */
async function develop({ camera, film, floats, spans, turns, cuts, size, isCutOut, counts }) {
  const [width, height] = size
  const kept = `${size} ${camera}`
  const { canvas, gl, inCamera, onFilm, buffer, evened } = window[kept] ??= build()

  gl.bindFramebuffer(gl.FRAMEBUFFER, buffer)
  gl.useProgram(inCamera.program)
  for (const [name, [size, values]] of Object.entries(floats)) gl[`uniform${size}fv`](inCamera.place(name), values)
  gl.uniform3iv(inCamera.place('spans'), spans)
  gl.uniformMatrix3fv(inCamera.place('turns'), false, turns)
  gl.uniform1iv(inCamera.place('cuts'), cuts)
  for (const [name, count] of Object.entries(counts)) gl.uniform1i(inCamera.place(name), count)
  take()
  gl.useProgram(onFilm.program)
  gl.uniform1i(onFilm.place('isCutOut'), isCutOut)
  for (const [isLast, target] of [evened, null].entries()) {
    gl.bindFramebuffer(gl.FRAMEBUFFER, target)
    gl.uniform1i(onFilm.place('lights'), isLast ? 3 : 0)
    gl.uniform2i(onFilm.place('axis'), 1 - isLast, isLast)
    gl.uniform1i(onFilm.place('isLast'), isLast)
    take()
  }

  const reader = new FileReader()
  reader.readAsDataURL(await canvas.convertToBlob())
  await new Promise((resolve) => reader.addEventListener('load', resolve))
  return reader.result

  function take() {
    for (let y = 0; y < height; y += 100) {
      gl.scissor(0, y, width, 100)
      gl.drawArrays(gl.TRIANGLES, 0, 3)
      gl.finish()
    }
  }

  function build() {
    const canvas = new OffscreenCanvas(width, height)
    const gl = canvas.getContext('webgl2', { preserveDrawingBuffer: true })
    gl.getExtension('EXT_color_buffer_float')
    gl.enable(gl.SCISSOR_TEST)
    const [inCamera, onFilm] = [camera, film].map((source) => prepare(gl, source))
    const buffer = framebuffer(gl, [0, 1, 2])
    const evened = framebuffer(gl, [3])
    for (const [unit, layer] of ['lights', 'paints', 'faces'].entries()) gl.uniform1i(onFilm.place(layer), unit)
    return { canvas, gl, inCamera, onFilm, buffer, evened }
  }

  /** Creates a framebuffer with several layers, which shaders can then read from these texture units. */
  function framebuffer(gl, units) {
    const made = gl.createFramebuffer()
    gl.bindFramebuffer(gl.FRAMEBUFFER, made)
    gl.drawBuffers(units.map((unit, at) => {
      gl.activeTexture(gl.TEXTURE0 + unit)
      const texture = gl.createTexture()
      gl.bindTexture(gl.TEXTURE_2D, texture)
      gl.texStorage2D(gl.TEXTURE_2D, 1, gl.RGBA32F, width, height)
      gl.texParameteri(gl.TEXTURE_2D, gl.TEXTURE_MIN_FILTER, gl.NEAREST)
      gl.texParameteri(gl.TEXTURE_2D, gl.TEXTURE_MAG_FILTER, gl.NEAREST)
      gl.framebufferTexture2D(gl.FRAMEBUFFER, gl.COLOR_ATTACHMENT0 + at, gl.TEXTURE_2D, texture, 0)
      return gl.COLOR_ATTACHMENT0 + at
    }))
    return made
  }

  function prepare(gl, source) {
    const whole = `#version 300 es
      void main() { gl_Position = vec4(gl_VertexID == 1 ? 3 : -1, gl_VertexID == 2 ? 3 : -1, 0, 1); }`
    const program = gl.createProgram()
    for (const [kind, text] of [[gl.VERTEX_SHADER, whole], [gl.FRAGMENT_SHADER, source]]) {
      const shader = gl.createShader(kind)
      gl.shaderSource(shader, text)
      gl.compileShader(shader)
      gl.attachShader(program, shader)
      if (!gl.getShaderParameter(shader, gl.COMPILE_STATUS)) throw new Error(gl.getShaderInfoLog(shader))
    }
    gl.linkProgram(program)
    gl.useProgram(program)
    return { program, place: (name) => gl.getUniformLocation(program, name) }
  }
}
