import { daysFromNow } from '../days'
import { storePictures } from '../files'
import { records } from '../records'
import { writtenBy } from '../training'

/** The studio's recipe book. */
export default records(async (studio) => {
  const team = studio.laura._id
  const meta = { type: 'recipePhoto', team, professionalId: team, createdAt: daysFromNow(-60) } as const
  for (const { name, tags, photos, author, ingredients, steps } of book) {
    const images = await storePictures(studio, photos.map((photo) => `${photo}.jpg`), meta)
    await studio.db.recipes.insert({
      name, tags, description: `Ingredientes\n- ${ingredients.join('\n- ')}\n\nPreparación\n${numbered(steps)}`,
      url: false, images, ...writtenBy(studio, studio[author], 60),
    })
  }
})

const numbered = (steps: string[]) => steps.map((step, index) => `${index + 1}. ${step}`).join('\n')

interface Written {
  name: string
  tags: string[]
  photos: string[]
  author: 'laura' | 'diego'
  ingredients: string[]
  steps: string[]
}

const book: Written[] = [
  {
    name: 'Tortitas de avena y plátano', tags: ['Desayuno', 'Vegetariana'], photos: ['tortitas'], author: 'laura',
    ingredients: ['80 g de copos de avena', '2 huevos', '1 plátano maduro', '100 ml de leche', 'Canela'],
    steps: [
      'Bátelo todo y deja reposar la masa cinco minutos.',
      'Cuaja cada tortita a fuego medio, un minuto por lado.',
    ],
  },
  {
    name: 'Bol de yogur con fruta', tags: ['Desayuno', 'Rápida'], photos: ['yogur-fresas', 'yogur-arandanos'],
    author: 'laura', ingredients: ['200 g de yogur natural', '100 g de fresas o de arándanos', '30 g de granola'],
    steps: ['Pon la fruta sobre el yogur.', 'Añade la granola al final, para que siga crujiente.'],
  },
  {
    name: 'Salmón al horno con patata y espárragos', tags: ['Cena', 'Alta en proteína'], photos: ['salmon'],
    author: 'diego',
    ingredients: ['150 g de salmón', '200 g de patata', '6 espárragos verdes', '10 g de aceite de oliva'],
    steps: ['Hornea la patata en rodajas 20 minutos a 200 grados.', 'Añade lo demás y deja 12 minutos más.'],
  },
  {
    name: 'Crema de calabaza', tags: ['Cena', 'Vegetariana'], photos: ['crema'], author: 'laura',
    ingredients: ['400 g de calabaza', '1 puerro', '1 zanahoria', '10 g de aceite de oliva', 'Pipas de calabaza'],
    steps: ['Rehoga el puerro.', 'Añade el resto de la verdura y cúbrela de agua.', 'Cuece 20 minutos y tritura.'],
  },
]
