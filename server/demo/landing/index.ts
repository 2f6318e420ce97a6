import { each } from '@/both/each'
import { faqOf, featuresOf, photoSlots } from '@/both/landing/record'
import type { PricingColumn } from '@/collections/landing'
import { studioStart } from '../days'
import { storePicture } from '../files'
import payments from '../payments'
import { records } from '../records'

const features = [
  'Plan de entrenamiento a tu medida',
  'Pautas de nutrición y recetas',
  'Chat directo con tu entrenadora',
  'Revisión mensual por videollamada',
  'Dos días por semana en el estudio de Madrid',
]

const offers = [
  { name: 'Online', included: 3, oldPrice: '', recommended: false },
  { name: 'Online trimestral', included: 4, oldPrice: '177', recommended: true },
  { name: 'Personal', included: 5, oldPrice: '', recommended: false },
]

const assessment = ['Postura, movilidad y fuerza', 'Una hora en el estudio de Madrid', 'Informe con tus próximos pasos']

const faq = faqOf('Lo que nos suelen preguntar', [
  ['¿Quién me va a entrenar?',
    'Yo, Laura. Estudié Ciencias del Deporte y Nutrición, y me encanta acompañar a quien empieza de cero.'],
  ['Nunca he entrenado, ¿es para mí?',
    'Sí. Partimos de donde estás hoy y subimos poco a poco. Cada ejercicio lleva su explicación.'],
  ['¿Cuánto tiempo tengo que dedicarle?',
    'Con tres sesiones de 45 minutos a la semana se avanza mucho. Si tienes menos, lo adaptamos.'],
  ['¿Tendré que hacer dieta?',
    'Tendrás pautas y recetas con comida de verdad, pensadas para tus horarios y tus gustos.'],
  ['¿Y si tengo una lesión?',
    'Cuéntanoslo al apuntarte. Ajustamos los ejercicios y, si hace falta, hablamos con tu fisio.'],
  ['¿Hay permanencia?', 'Ninguna. Te das de baja cuando quieras y sigues hasta el final del periodo pagado.'],
])

/** The studio's public page. The id of its video is made up. */
export default records(async (studio) => {
  await payments(studio)
  const { db, laura: { _id: team } } = studio

  const plans = (await db.professionals.get(team))?.paymentsData?.products ?? []
  const pricing = offers.flatMap(({ included, ...offer }): PricingColumn[] => {
    const lines = featuresOf(features.map((description, index) => ({ description, checked: index < included })))
    return plans.filter(({ name }) => name === offer.name).map((plan) => ({ plan, ...offer, ...lines }))
  })
  for (const { _id, name, description, price } of await db.addons.find({ name: 'Valoración inicial' })) {
    pricing.push({
      plan: { id: _id, name, description, price, frecuency: '-1', stripePlan: '', stripeProduct: '' },
      name, oldPrice: '', recommended: false,
      ...featuresOf(assessment.map((line) => ({ description: line, checked: true }))),
    })
  }

  const meta = { type: 'landingPhoto', team, professionalId: team, createdAt: studioStart } as const
  const photos = await Promise.all([1, 2, 3, 4].map((number) => storePicture(studio, `landing/${number}.jpg`, meta)))

  await db.professionals.update(team, (laura) => {
    laura.landingInfo = {
      h1: 'Entrena con cabeza. Disfruta del cambio.',
      h2: 'Tu plan a medida, online o en el estudio',
      h3: 'Con Laura Vidal, entrenadora y nutricionista desde hace doce años',
      youtubeURL: 'https://www.youtube.com/watch?v=vidal-hola1',
      pricing,
      transformations: each(photoSlots, (_, index) => photos[index] ?? ''),
      faq,
    }
  })
})
