import { confirm } from '@/client/platform/dialogs/alerts'

/** A slip of the finger must not cost an hour's work: asks before the changes of "este plan" are thrown away. */
export const confirmDiscard = (what: string): Promise<boolean> =>
  confirm({
    title: '¿Descartar los cambios?',
    text: `Lo que has cambiado en ${what} no se ha guardado.`,
    cancelText: 'Seguir editando',
    confirmText: 'Descartar',
    danger: true,
  })
