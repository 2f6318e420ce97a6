/** The shared catalogue: name, tags, and how it is done. */
export const exercises: [name: string, tags: string[], description: string][] = [
  ['Sentadilla', ['Pierna', 'Peso corporal'], 'Pies a la anchura de los hombros. Baja la cadera hacia atrás '
  + 'hasta que los muslos queden paralelos al suelo y sube empujando con toda la planta.'],
  ['Sentadilla con barra', ['Pierna', 'Barra'], 'Barra sobre los trapecios y espalda firme. '
  + 'Baja controlando y sube sin que las rodillas se junten.'],
  ['Sentadilla goblet', ['Pierna', 'Mancuernas'], 'Sujeta la mancuerna en vertical junto al pecho. '
  + 'Los codos bajan por dentro de las rodillas.'],
  ['Sentadilla búlgara', ['Pierna', 'Glúteo', 'Mancuernas'], 'Un pie atrás sobre el banco. '
  + 'Baja en vertical hasta que la rodilla trasera casi toque el suelo.'],
  ['Zancada', ['Pierna', 'Glúteo', 'Peso corporal'], 'Da un paso largo y baja hasta formar dos ángulos rectos. '
  + 'Vuelve empujando con el talón delantero.'],
  ['Zancada lateral', ['Pierna', 'Peso corporal'], 'Abre un paso hacia el lado y flexiona solo esa '
  + 'pierna; la otra queda estirada.'],
  ['Subida al cajón', ['Pierna', 'Glúteo', 'Cajón'], 'Sube apoyando el pie entero y sin impulsarte '
  + 'con la pierna de atrás. Baja despacio.'],
  ['Prensa de piernas', ['Pierna', 'Máquina'], 'Espalda baja siempre apoyada. '
  + 'Baja hasta unos 90 grados y no bloquees las rodillas arriba.'],
  ['Extensión de cuádriceps', ['Pierna', 'Máquina'], 'Estira las rodillas sin despegar la cadera '
  + 'del asiento y baja en tres segundos.'],
  ['Curl femoral tumbado', ['Pierna', 'Máquina'], 'Lleva los talones hacia el glúteo sin levantar la cadera.'],
  ['Elevación de talones', ['Pierna', 'Peso corporal'], 'Sube sobre las puntas, '
  + 'aguanta un segundo arriba y baja hasta notar el estiramiento.'],
  ['Peso muerto', ['Espalda', 'Pierna', 'Barra'], 'La barra sube pegada a las piernas, '
  + 'con la espalda recta y la mirada al frente. Termina con la cadera extendida.'],
  ['Peso muerto rumano', ['Glúteo', 'Pierna', 'Barra'], 'Rodillas apenas flexionadas. '
  + 'Lleva la cadera atrás hasta notar tensión en los isquiotibiales.'],
  ['Puente de glúteo', ['Glúteo', 'Peso corporal'], 'Boca arriba, con los pies apoyados, '
  + 'sube la cadera y aprieta el glúteo dos segundos.'],
  ['Hip thrust', ['Glúteo', 'Barra'], 'Espalda alta en el banco y barra sobre la cadera. '
  + 'Sube hasta alinear hombros, cadera y rodillas.'],
  ['Patada de glúteo en polea', ['Glúteo', 'Polea'], 'Lleva la pierna atrás sin arquear la zona lumbar.'],
  ['Abducción con banda', ['Glúteo', 'Banda elástica'], 'Con la banda por encima de las rodillas, '
  + 'ábrelas contra la resistencia y vuelve despacio.'],
  ['Flexiones', ['Pecho', 'Peso corporal'], 'Cuerpo en línea recta y codos a unos 45 grados. '
  + 'Si hace falta, apoya las rodillas.'],
  ['Press de banca', ['Pecho', 'Barra'], 'Escápulas juntas y pies firmes. '
  + 'Baja la barra hasta el pecho y empuja en vertical.'],
  ['Press inclinado con mancuernas', ['Pecho', 'Mancuernas'], 'Banco a 30 grados. '
  + 'Baja las mancuernas a los lados del pecho sin perder la postura.'],
  ['Aperturas con mancuernas', ['Pecho', 'Mancuernas'], 'Abre los brazos con los codos algo flexionados, '
  + 'como en un abrazo amplio.'],
  ['Fondos en paralelas', ['Pecho', 'Tríceps', 'Peso corporal'], 'Baja hasta que los codos formen un ángulo recto, '
  + 'con el tronco algo inclinado.'],
  ['Dominadas', ['Espalda', 'Peso corporal'], 'Empieza bajando los hombros y sube hasta pasar la '
  + 'barbilla por encima de la barra.'],
  ['Jalón al pecho', ['Espalda', 'Polea'], 'Lleva la barra a la parte alta del pecho, '
  + 'con los codos hacia el suelo y sin balancearte.'],
  ['Remo con barra', ['Espalda', 'Barra'], 'Tronco inclinado y espalda recta. Lleva la barra al ombligo.'],
  ['Remo con mancuerna', ['Espalda', 'Mancuernas'], 'Una mano y una rodilla en el banco. '
  + 'Sube el codo pegado al cuerpo.'],
  ['Remo en polea baja', ['Espalda', 'Polea'], 'Pecho arriba. Junta las escápulas al final del recorrido.'],
  ['Press militar', ['Hombro', 'Barra'], 'De pie, con abdomen y glúteos firmes, '
  + 'empuja la barra por encima de la cabeza.'],
  ['Elevaciones laterales', ['Hombro', 'Mancuernas'], 'Sube los brazos hasta la altura de los hombros, '
  + 'con el meñique algo más alto.'],
  ['Face pull', ['Hombro', 'Espalda', 'Polea'], 'Tira de la cuerda hacia la frente y separa las manos al final.'],
  ['Curl de bíceps', ['Bíceps', 'Mancuernas'], 'Codos quietos junto al cuerpo. Sube sin balancearte y baja despacio.'],
  ['Curl martillo', ['Bíceps', 'Mancuernas'], 'Con las palmas enfrentadas durante todo el recorrido.'],
  ['Extensión de tríceps en polea', ['Tríceps', 'Polea'], 'Estira los codos del todo sin separarlos del cuerpo.'],
  ['Press francés', ['Tríceps', 'Barra'], 'Tumbado, baja la barra hacia la frente moviendo solo los antebrazos.'],
  ['Plancha', ['Core', 'Peso corporal'], 'Apoya los antebrazos y mantén el cuerpo recto, sin hundir la cadera. '
  + 'Respira con normalidad.'],
  ['Plancha lateral', ['Core', 'Peso corporal'], 'Sobre un antebrazo, sube la cadera hasta alinear el cuerpo.'],
  ['Dead bug', ['Core', 'Peso corporal'], 'Boca arriba, '
  + 'estira a la vez el brazo y la pierna contrarios sin despegar la zona lumbar.'],
  ['Rueda abdominal', ['Core'], 'De rodillas, rueda hacia delante hasta donde puedas mantener la espalda firme.'],
  ['Kettlebell swing', ['Glúteo', 'Cardio', 'Kettlebell'], 'El impulso sale de la cadera; los '
  + 'brazos solo acompañan hasta la altura del pecho.'],
  ['Burpees', ['Cardio', 'Peso corporal'], 'Del suelo al salto en un solo movimiento. '
  + 'Busca un ritmo que puedas mantener.'],
  ['Escaladores', ['Cardio', 'Core', 'Peso corporal'], 'En posición de flexión, '
  + 'lleva las rodillas al pecho de forma alterna.'],
  ['Saltos a la comba', ['Cardio', 'Comba'], 'Saltos bajos y suaves, girando la comba con las muñecas.'],
]
