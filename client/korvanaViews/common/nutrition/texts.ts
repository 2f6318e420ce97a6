export const noPlanText = 'No tienes disponible el plan nutricional. ¡Contacta conmigo por el chat y vamos a por ello!'
export const noFoodsText = 'Aún no has añadido alimentos a esta comida'
