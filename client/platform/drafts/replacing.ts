import { isRecord } from '@/both/platform/selector'
import { changedMeanwhile } from '@/both/platform/versions'
import { confirm } from '../dialogs/alerts'

/** Asks before a draft replaces what somebody else, or another device, has saved since its fields were filled. */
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

/** On a record that is edited whole they stand among its texts, and nobody has written them. */
const marks = ['updatedAt', 'version']

/** What now stands where both have written: it is read before it goes. */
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
