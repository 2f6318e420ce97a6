import type { InjectionKey } from 'vue'
import type { Draft } from '@/client/platform/drafts/useDraft'

/** A field, as its form knows it. */

export interface Field {
  element(): HTMLElement | null
  /** Returns whether the answer is valid. From then on, the field shows its mistakes. */
  validate(): boolean
  /** Hides the mistake until the next `validate`. */
  reset(): void
}

export const fieldsOfForm: InjectionKey<Set<Field>> = Symbol('fields')
export const draftOfForm: InjectionKey<Draft<object> | false> = Symbol('draft')

/** An option of a field. A plain text is its own label. */
export type Option = string | { value: unknown; label: string; id?: string; icon?: string; disabled?: boolean }

export const spelledOut = (options: readonly Option[]): Exclude<Option, string>[] =>
  options.map((option) => (typeof option === 'string' ? { value: option, label: option } : option))

/** Focuses the first field that shows a mistake, and scrolls to it. */
export function focusFirstMistake(form: Element): void {
  const field = form.querySelector('.field.has-mistake')
  const control = field?.querySelector<HTMLElement>(':is(input, select, textarea):enabled')
    ?? field?.querySelector<HTMLElement>('button:enabled, [tabindex]')
  control?.focus({ preventScroll: true })
  field?.scrollIntoView({ block: 'center' })
}
