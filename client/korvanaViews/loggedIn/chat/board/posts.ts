/** The content of the sample board. None of these people exist. */

export interface Member {
  name: string
  photo: string
}

export interface Post {
  author: Member
  age: string
  text: string
  pictures?: string[]
  quotation?: string
  members?: Member[]
  /** Without likes, a menu takes the place of the counter. */
  likes?: number
  comments?: { author: Member; text: string; age: string }[]
}

const member = (name: string, picture: string): Member => ({ name, photo: `/img/user/${picture}.jpg` })

export const coach = member('Alba Romero', '02')
const dani = member('Dani Ferrer', '05')
const noa = member('Noa Iglesias', '06')
const alex = member('Álex Pardo', '07')

export const columns: Post[][] = [
  [
    {
      author: coach, age: 'Hace 10 minutos', pictures: ['/img/fondo_login_low.jpg'],
      text: 'El sábado entrenamos al aire libre. ¡Traed agua y ganas!',
      comments: [
        { author: dani, text: '¡Allí estaré!', age: 'Hace 8 minutos' },
        { author: noa, text: '¿A qué hora empezamos?', age: 'Hace 2 minutos' },
      ],
    },
    {
      author: alex, age: 'Hace 2 días', likes: 12,
      members: [dani, noa, member('Sam Ríos', '08'), member('Cris Mora', '09')],
      text: 'Ya somos cinco para la carrera de primavera.',
    },
  ],
  [
    {
      author: noa, age: 'Hace 3 horas', likes: 24, text: 'Mi frase para esta semana:',
      quotation: 'No hace falta ir deprisa. Hace falta no parar.',
    },
    {
      author: dani, age: 'Ayer', pictures: ['/img/tansformation1_2.jpg', '/img/tansformation5_2.jpg'],
      text: 'Seis meses de constancia. ¡Gracias, equipo!',
      comments: [{ author: coach, text: '¡Enhorabuena! Te lo has ganado.', age: 'Hace 20 horas' }],
    },
  ],
]
