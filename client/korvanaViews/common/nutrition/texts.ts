export const noFoodsText = 'Aún no has añadido alimentos a esta comida'
