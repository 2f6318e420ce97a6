import type { InjectionKey } from 'vue'
import type { Draft } from '@/client/platform/drafts/useDraft'

/** How a form and the fields in it know of each other. */

export interface Field {
  element(): HTMLElement | null
  /** Tells whether the answer is right. From then on the field shows what is wrong with it. */
  validate(): boolean
  /** Keeps quiet again, until it is validated anew. */
  reset(): void
}

export const fieldsOfForm: InjectionKey<Set<Field>> = Symbol('fields')
export const draftOfForm: InjectionKey<Draft<object> | false> = Symbol('draft')

/** One of the answers that a field offers. A plain text is its own label. */
export type Option = string | { value: unknown; label: string; id?: string; icon?: string; disabled?: boolean }

export const spelledOut = (options: readonly Option[]): Exclude<Option, string>[] =>
  options.map((option) => (typeof option === 'string' ? { value: option, label: option } : option))

/** Leads to the first of the fields that show a mistake. */
export function focusFirstMistake(form: Element): void {
  const field = form.querySelector('.field.has-mistake')
  const control = field?.querySelector<HTMLElement>(':is(input, select, textarea):enabled')
    ?? field?.querySelector<HTMLElement>('button:enabled, [tabindex]')
  control?.focus({ preventScroll: true })
  field?.scrollIntoView({ block: 'center' })
}
