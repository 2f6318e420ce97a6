import { withComma } from '@/both/numbers'
import { activityLevels } from './estimate'

const formula = 'IMB = (altura en centímetros x 6,25) + (peso en kilogramos x 9,99) - (edad x 4,92)'

/** The help texts for the two estimates. */
export const help = {
  IMB: {
    title: 'Índice metabólico basal (IMB)',
    paragraphs: [
      'Estima las calorías que una persona quema en un día de reposo: lo mínimo que el cuerpo necesita para funcionar.',
      'Se calcula con la fórmula de Mifflin-St Jeor a partir de la edad, el género, el peso y la altura, y es el punto '
      + 'de partida de los planes de nutrición y de ejercicio.',
      `Mujeres: ${formula} - 161\nHombres: ${formula} + 5`,
    ],
  },
  TDEE: {
    title: 'Consumo total de calorias diario (TDEE - Total Daily Energy Expenditure)',
    paragraphs: [
      'Estima las calorías que una persona quema a lo largo del día.',
      'Es el IMB multiplicado por un coeficiente según la actividad o el ejercicio diarios, y sirve para fijar las '
      + 'calorías que hay que comer para alcanzar los objetivos deportivos.',
      activityLevels
        .map(({ name, woman, man }) => `-${name}: ${withComma(woman)} Muj. / ${withComma(man)} Hom.`)
        .join('\n'),
    ],
  },
}
