// Photos of people before and after their training: at home, and later in the studio.
import { onHips } from '../figures.mjs'
import { after, before } from './scenes.mjs'

const atHome = { hip: [0, 87], curl: 9, nod: -6, feet: [0, 8, 11], reach: [4, -54, 8], trousers: true }
const proud = { hip: [0, 88.4], lean: -2, nod: -3, feet: [0, 8, 15], ...onHips }
const man = { shoulders: 17.5, chest: 10.8 }
/** A trunk without an hourglass waist. */
const fit = { waist: 8 }

const stories = {
  energetic: {
    home: { wall: '#dccbb4', sofa: '#7f9a8b', worn: { top: '#dcb3a4', shorts: '#5f6c88' } },
    start: { weight: 0.9 },
    now: { build: fit, weight: -0.5 },
    corner: 'bars',
  },
  strong: {
    home: { wall: '#b6c3ca', sofa: '#b9855b', worn: { top: '#8799ad', shorts: '#6d655b' } },
    start: { build: man, weight: 1.4, curl: 14, reach: [9, -44, 5], elbows: [-1, 0, 0.6] },
    now: { build: { ...man, ...fit }, weight: -0.4, hold: [17, -17, -7], elbows: [-0.3, -0.8, 1], grip: false },
    corner: 'weights',
  },
  upright: {
    home: { wall: '#cdbcc4', sofa: '#6f7d96', worn: { top: '#b59aa9', shorts: '#51565f' } },
    start: { weight: 0.5, lean: 5, curl: 16, rightHold: [-4, -34, 13], rightElbow: [-0.6, 0, 1] },
    now: { build: fit, weight: -0.5, hold: [6, 30, 24], elbows: [0, -0.6, 1] },
    corner: 'garden',
  },
  muscular: {
    home: { wall: '#c5cdb6', sofa: '#8b7fa0', worn: { top: '#d8cba0', shorts: '#77808c' } },
    start: { build: { ...fit, shoulders: 14, chest: 8 }, weight: -1, curl: 14 },
    now: {
      build: { ...fit, shoulders: 18.5, chest: 12 }, weight: -0.2, rightHold: [8, 15, 27], rightElbow: [0, -0.5, 1],
    },
    corner: 'balls',
  },
}

/** Returns a person's photos before and after the training. */
export function photosOf(looks, name) {
  const { home, start, now, corner } = stories[name]
  return { before: before(looks, { ...atHome, ...start }, home), after: after(looks, { ...proud, ...now }, corner) }
}
