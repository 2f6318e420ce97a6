/** The health questionnaire that every client answers at sign-up, with "si" or "no". `parQ` has the same order. */
export const healthQuestions = [
  '¿Alguna vez te ha diagnosticado un médico una enfermedad cardiaca, recomendandote '
  + 'que solo hagas actividad física supervisada por personal sanitario?',
  '¿Sufres dolor en el pecho cuando realizas actividad física?',
  '¿Has notado dolor en el pecho durante el último mes mientras estabas en reposo?',
  '¿Has perdido la consciencia o el equilibrio después de notar sensación de mareo?',
  '¿Tienes alguna alteración ósea o articular que podría agravarse con la actividad física?',
  '¿Alguna vez te ha recetado el médico algún fármaco para la presión arterial u otro problema cardiocirculatorio?',
  '¿Tienes conocimiento, por experiencia propia, o debido al consejo de algún médico, '
  + 'de cualquier otra razón física que te impida hacer ejercicio sin supervisión médica?',
] as const
