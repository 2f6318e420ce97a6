import { expect, it } from 'vitest'
import { youtube_parser } from '@/client/korvanaViews/common/video/youtube'

it.each([
  ['https://www.youtube.com/watch?v=aqz-KE_bpKQ&t=10s', 'aqz-KE_bpKQ'],
  ['https://youtu.be/aqz-KE_bpKQ?t=10', 'aqz-KE_bpKQ'],
  ['https://www.youtube.com/embed/aqz-KE_bpKQ#start', 'aqz-KE_bpKQ'],
  ['https://www.youtube.com/v/aqz-KE_bpKQ', 'aqz-KE_bpKQ'],
  ['https://example.com/embed/?to=https://youtu.be/aqz-KE_bpKQ', 'aqz-KE_bpKQ'],
  ['https://www.youtube.com/embed/aqz-KE_bpKQ/', false],
  ['https://www.youtube.com/watch?list=PL1&v=aqz-KE_bpKQ', false],
  ['https://www.youtube.com/', false],
  ['', false],
  [undefined, false],
])('The video id is found only in the known forms of a link: %s', (link, id) => expect(youtube_parser(link)).toBe(id))
