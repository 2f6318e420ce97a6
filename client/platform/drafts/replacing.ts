import { isRecord } from '@/both/platform/selector'
import { changedMeanwhile } from '@/both/platform/versions'
import { confirm } from '../dialogs/alerts'

/** Asks before a draft overwrites what was saved elsewhere since its form was opened. */
export const mayReplace = (begun: object, written: object, now: object, photos?: string[]): Promise<boolean> =>
  confirm({
    title: '¿Guardar de todos modos?',
    text: [
      changedMeanwhile, ...textsSince(begun, written, now, photos), 'Si guardas los tuyos, esos otros se perderán.',
    ].join('\n\n'),
    cancelText: 'Seguir editando',
    confirmText: 'Guardar los míos',
    danger: true,
  })

/** Fields that no person writes, in records that are edited as a whole. */
const marks = ['updatedAt', 'version']

/** Returns the texts that would be overwritten, for the question. */
function textsSince(begun: object, written: object, now: object, photos: string[] = []): string[] {
  return Object.entries(now).flatMap(([field, is]: [string, unknown]) => {
    if (marks.includes(field) || photos.includes(field)) return []
    const [was, own]: unknown[] = [begun, written].map((each) => Reflect.get(each, field))
    if (isRecord(is) && isRecord(was) && isRecord(own)) return textsSince(was, own, is)
    if (typeof is !== 'string' || !is || is === was || is === own) return []
    const text = is.replace(/^(\d{4})-(\d\d)-(\d\d)$/, '$3/$2/$1')
    return `«${text.length > longest ? `${text.slice(0, longest)}…` : text}»`
  })
}

const longest = 300
