import { expect, it } from 'vitest'
import { letter } from '@/server/platform/mail/letter'

const brand = { name: 'Estudio', address: 'https://a.example', logo: '', background: '#000000', text: '#ffffff' }

it('A mail keeps the line breaks that somebody has typed, and leaves out empty paragraphs', () => {
  const { html, text } = letter(brand, {
    subject: 'Sesión', greeting: 'Hola', paragraphs: ['Trae:\n- agua\n- <esterilla>\n', ''],
    button: { label: 'Ver', link: 'https://a.example/' }, note: '',
  })
  expect(html?.match(/<p .*?<\/p>/gs)?.map((paragraph) => paragraph.replace(/\s+</g, '<'))).toEqual([
    '<p style="margin:0 0 12px">Trae:<br>- agua<br>- &#60;esterilla&#62;</p>',
  ])
  expect(text).toContain('Hola\n\nTrae:\n- agua\n- <esterilla>')
})
