import { expect, it } from 'vitest'
import { piecesOf } from '@/client/korvanaViews/loggedIn/chat/links'

it.each([
  ['Mira https://a.es/x?y=1&z=2.', 'Mira [https://a.es/x?y=1&z=2].'],
  ['HTTP://a.es, y ftp://b.es/c!', '[HTTP://a.es], y [ftp://b.es/c]!'],
  ['https://a.es/canción', '[https://a.es/canci]ón'],
  ['<a href="https://a.es">', '<a href="[https://a.es]">'],
  ['www.a.es javascript://alert(1) xhttp://a.es https://', 'www.a.es javascript://alert(1) xhttp://a.es https://'],
])('Addresses in a message become links: %s', (text, marked) => {
  expect(piecesOf(text).map((piece) => (piece.isLink ? `[${piece.text}]` : piece.text)).join('')).toBe(marked)
})
