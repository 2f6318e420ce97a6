/** The three photos of a set. */
export const views = [
  { view: 'front', name: 'Foto de frente', inputId: 'fileInputFront', placeholder: '/img/bodyFront.jpg' },
  { view: 'side', name: 'Foto de perfil', inputId: 'fileInputSide', placeholder: '/img/bodySide.jpg' },
  { view: 'back', name: 'Foto de espaldas', inputId: 'fileInputBack', placeholder: '/img/bodyFront.jpg' },
] as const

export type View = (typeof views)[number]['view']
