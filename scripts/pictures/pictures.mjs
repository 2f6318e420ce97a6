// All pictures: their files, drawings, and sizes in pixels. Screens show them at half the size, for sharp phones.
import { faces, people, slender } from './faces.mjs'
import { pancakes, salmon, soup, yogurt } from './photos/dishes.mjs'
import * as meals from './photos/meals.mjs'
import * as objects from './photos/objects.mjs'
import {
  early, example, measured, portrait, progress, recording, running, sorry, training, trainingAlone,
} from './photos/scenes.mjs'
import { photosOf } from './photos/transformations.mjs'

const lifter = { ...people.leo, top: '#e6ff85' }
const light = { tile: '#fff', mark: '#0b5c46', word: '#fff' }
const face = (file, looks) =>
  ({ file, drawing: 'photo', width: 192, height: 192, photos: { photo: portrait(looks) } })
const ofStudio = (picture) => ({ ...picture, folder: 'server/demo/pictures' })
const dish = (name, photo) =>
  ofStudio({ file: `${name}.jpg`, drawing: 'photo', width: 960, height: 720, quality: 78, photos: { photo } })

/** A picture of a thing that stands for the subject of a screen. */
const alone = (file, name, more) =>
  ({ file, drawing: 'object', width: 480, height: 360, photos: { photo: objects[name] }, ...more })

/** Three sets of progress photos of a person who gets slimmer. */
const progressOf = (name, weights) => weights.flatMap((weight, stage) =>
  ['front', 'side', 'back'].map((side) => ofStudio({
    file: `progress/${name}-${stage + 1}-${side}.jpg`, drawing: 'photo', width: 480, height: 640, quality: 80,
    photos: { photo: progress(faces[name], side, weight) },
  })))

const transformation = (file, looks, story) =>
  ({ file, drawing: 'transformation', width: 600, height: 750, quality: 78, photos: photosOf(looks, story) })

const tailored = (name, looks) =>
  ({ file: `img/${name}.png`, drawing: 'body-measures', width: 520, height: 700, photos: { photo: measured(looks) } })
const view = (name, from) =>
  ({ file: `img/${name}.jpg`, drawing: 'body-view', width: 300, height: 400, photos: { photo: example(from) } })

export const pictures = [
  // Logos and icons
  { file: 'img/logo-korvana-3.0.png', drawing: 'logo', width: 400, height: 114 },
  { file: 'img/LogoKorvanaBlanco_OK.png', drawing: 'logo', width: 400, height: 114, colours: light },
  { file: 'img/logo-single.png', drawing: 'sign', width: 160, height: 160 },
  { file: 'icon/korvana_16.png', drawing: 'sign', width: 32, height: 32 },
  { file: 'favicon.png', drawing: 'sign', width: 128, height: 128 },

  // Has only soft shapes, so that few pixels are enough, and phones need not blur it themselves
  { file: 'img/sunlight.webp', drawing: 'sunlight', width: 240, height: 180 },

  // Pages before the sign-in
  {
    file: 'img/side_login_low.jpg', drawing: 'photo', width: 900, height: 1600, quality: 76,
    photos: { photo: running(people.ana) },
  },
  { file: 'img/fondo_login_low.jpg', drawing: 'ground', width: 1600, height: 1000, quality: 74 },
  {
    file: 'img/undraw_personal_trainer.png', drawing: 'training', width: 560, height: 360,
    photos: { photo: trainingAlone(faces.laura, lifter) },
  },
  {
    file: 'img/studio.jpg', drawing: 'photo', width: 1120, height: 630, quality: 78,
    photos: { photo: training(faces.laura, lifter) },
  },
  { file: 'img/img_secure.png', drawing: 'secure', width: 700, height: 140 },

  // People
  { file: 'img/user-profile.png', drawing: 'portrait', width: 240, height: 240 },
  ...Object.entries({ '02': 'ana', '05': 'leo', '06': 'iris', '07': 'omar', '08': 'ana', '09': 'leo', '10': 'iris' })
    .map(([number, person]) => face(`img/user/${number}.jpg`, { ground: '#dbe4ec', ...people[person] })),
  view('bodyFront', [1, 0.05, 0]),
  view('bodySide', [0, 0.05, 1]),
  tailored('bodyStats', {}),
  tailored('bodyStats-woman', { ...slender, has: ['tail', 'calm'] }),
  tailored('bodyStats-man', { build: { shoulders: 17, chest: 10.5 } }),
  transformation('img/tansformation1_2.jpg', faces.javier, 'strong'),
  transformation('img/tansformation5_2.jpg', faces.marta, 'energetic'),
  transformation('img/tansformation6_2.jpg', faces.pablo, 'muscular'),

  // Placeholders for content that does not exist yet
  ...Object.keys(objects).map((name) => alone(`img/objects/${name}.webp`, name)),
  ...Object.entries(meals).map(([name, photo]) =>
    ({ file: `img/meals/${name}.webp`, drawing: 'meal', width: 192, height: 192, photos: { photo } })),
  alone('img/no_video.jpg', 'weights', { width: 640, colours: { ground: '#dff0e8' } }),
  alone('img/no_video_exercise.jpg', 'weights', { colours: { ground: '#dff0e8' } }),
  alone('img/no_video_recipe.jpg', 'bowl', { colours: { ground: '#fdeccf' } }),
  {
    file: 'img/no-youtube.jpg', drawing: 'photo', width: 720, height: 405, quality: 78,
    photos: { photo: recording(people.leo) },
  },
  { file: 'img/canvasAlt.jpg', drawing: 'no-chart', width: 1600, height: 710 },
  alone('img/empty-box.jpeg', 'carton', { colours: { ground: '#fff' } }),
  alone('img/empty_chat.png', 'bubbles'),
  alone('img/noTask.png', 'calendar'),
  { file: 'img/no_session.jpg', drawing: 'photo', width: 1200, height: 800, quality: 74, photos: { photo: early } },

  // Notices and parts of screens
  alone('img/rest.png', 'stopwatch', { width: 320, height: 180, colours: { ground: '#e0edfb' } }),
  alone('img/update.png', 'phone', { width: 240, height: 180 }),
  alone('img/maintenance.png', 'cone'),
  { file: 'img/GENERIC-MAIN-DASHBOARD.png', drawing: 'dashboard', width: 720, height: 900 },
  {
    file: 'img/giphy_sad.gif', drawing: 'sad', width: 400, height: 300, frames: { count: 24, perSecond: 12 },
    photos: { photo: sorry({ ...people.ana, top: '#8fbfa9' }) },
  },

  // The studio of the demonstration
  ...Object.entries(faces).map(([name, looks]) => ofStudio(face(`${name}.jpg`, looks))),
  ...Object.entries({ marta: 'energetic', andres: 'strong', elena: 'upright', pablo: 'muscular' })
    .map(([name, story], at) => ofStudio(transformation(`landing/${at + 1}.jpg`, faces[name], story))),
  ...progressOf('marta', [0.5, 0.1, -0.3]),
  ...progressOf('javier', [1, 0.7, 0.4]),
  ofStudio({ file: 'logo-vidal.png', drawing: 'studio-logo', width: 240, height: 95, colours: { tile: '#0f766e' } }),
  dish('tortitas', pancakes('#f3e3cc')),
  dish('salmon', salmon('#d5e6ea')),
  dish('yogur-fresas', yogurt('#fbdde0', '#d63d52', 7)),
  dish('yogur-arandanos', yogurt('#e1e2f7', '#42498f', 5.5)),
  dish('crema', soup('#d9ecdc')),
]
