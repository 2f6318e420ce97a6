import { changedMeanwhile } from '@/both/platform/versions'
import { confirm } from '@/client/platform/dialogs/alerts'
import { kindOf } from '@/client/platform/reason'

/** Saves over the version that an editor has opened. Where there is a later one by now, asks before replacing that. */
export async function saveOver<Opened>(opened: Opened, send: (opened?: Opened) => Promise<unknown>): Promise<void> {
  try {
    await send(opened)
  } catch (error) {
    if (kindOf(error) !== 'changedMeanwhile' || !await confirm(question)) throw error
    await send()
  }
}

const question = {
  title: '¿Guardar de todos modos?',
  text: `${changedMeanwhile} Si guardas los tuyos, esos otros se perderán.`,
  cancelText: 'Seguir editando',
  confirmText: 'Guardar los míos',
  danger: true,
}
