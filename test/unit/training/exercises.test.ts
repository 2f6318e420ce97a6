import { expect, it } from 'vitest'
import { foundInLibrary, newSearch, type Search } from '@/client/korvanaViews/common/library/search'
import { videoIdOf, videoStill } from '@/client/korvanaViews/common/video/youtube'
import { draftOf, exerciseOf } from '@/client/korvanaViews/loggedIn/professional/training/exercises/draft'

it.each([
  ['https://www.youtube.com/watch?list=PL1&v=aqz-KE_bpKQ&t=1', 'aqz-KE_bpKQ'],
  ['https://m.youtube.com/watch?app=desktop&v=aqz-KE_bpKQ', 'aqz-KE_bpKQ'],
  ['https://youtu.be/aqz-KE_bpKQ?t=10', 'aqz-KE_bpKQ'],
  ['https://youtube.com/shorts/aqz-KE_bpKQ?si=a1', 'aqz-KE_bpKQ'],
  ['https://www.youtube.com/live/aqz-KE_bpKQ?feature=share', 'aqz-KE_bpKQ'],
  ['https://www.youtube.com/watch?v=aqz-KE_bpK', false],
  ['https://www.youtube.com/watch?v=aqz-KE_bpKQQ', false],
])('The video id in %s is %s', (link, id) => expect(videoIdOf(link)).toBe(id))

it.each([
  ['https://www.youtube.com/watch?list=PL1&v=aqz-KE_bpKQ', 'https://img.youtube.com/vi/aqz-KE_bpKQ/mqdefault.jpg'],
  ['https://youtu.be/../../a/b/c', 'https://img.youtube.com/vi/..%2F..%2Fa%2Fb%2Fc/mqdefault.jpg'],
  ['https://example.com/sentadilla', undefined],
])('The still picture for %s is %s', (link, still) => expect(videoStill(link)).toBe(still))

it.each([
  ['video', { url: 'https://example.com', images: false }],
  ['image', { url: false, images: ['a'] }],
  ['none', { url: false, images: false }],
] as const)('The choice "%s" decides which media an exercise stores, and is recognised later', (media, stored) => {
  const typed = { name: 'Remo', description: '', tags: ['Polea', 'polea'], url: ' https://example.com', images: ['a'] }
  const exercise = exerciseOf({ ...typed, media })
  expect(exercise).toMatchObject({ ...stored, tags: ['polea'] })
  expect(draftOf(exercise).media).toBe(media)
})

const cached = [
  { name: 'Tríceps (polea)', tags: ['brazo', 'polea'], public: true },
  { name: 'Remo', tags: ['polea'] },
  { name: 'Curl', tags: ['brazo'], removed: true },
  { name: 'Burpees' },
].map((item) => ({ _id: item.name, public: false, removed: false, ...item }))

it.each<[Partial<Search>, string]>([
  [{ limit: 2 }, 'Burpees,Remo'],
  [{ keyword: 'TRICEPS (' }, 'Tríceps (polea)'],
  [{ withCatalogue: false }, 'Burpees,Remo'],
  [{ tags: ['brazo', 'polea'] }, 'Remo,Tríceps (polea)'],
  [{ tags: ['brazo', 'polea'], combination: 'and' }, 'Tríceps (polea)'],
])('A search in the cached exercises for %j finds %s', (search, names) =>
  expect(foundInLibrary({ ...newSearch(), ...search }, cached).map(({ name }) => name).join()).toBe(names))
