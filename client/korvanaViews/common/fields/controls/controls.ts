import type { Component } from 'vue'
import { longestEmail, longestPassword } from '@/both/rules'
import type { Option } from '../form'
import PasswordField from '../PasswordField.vue'
import type { FieldType } from '../rules'
import TagInput from '../TagInput.vue'
import ChoiceGroup from './ChoiceGroup.vue'
import NumberInput from './NumberInput.vue'
import SelectBox from './SelectBox.vue'
import TextInput from './TextInput.vue'
import TickBox from './TickBox.vue'

/** Types with several controls under one label. */
export const groups: readonly FieldType[] = ['radios', 'segments', 'checkboxes']
/** Types whose label stands beside the control. */
export const ticks: readonly FieldType[] = ['checkbox', 'switch']

interface Described {
  type: FieldType
  label?: string
  options?: readonly Option[]
  unit?: string
  asText?: boolean
  thousands?: boolean
  integer?: boolean
  min?: number | string
  max?: number | string
}

/** Returns the component of a field, and its props. */
export function controlOf(field: Described): { is: Component; props?: object } {
  const { type, label, options = [], unit, asText, integer, thousands, min, max } = field
  if (groups.includes(type)) return { is: ChoiceGroup, props: { type, options } }
  if (ticks.includes(type)) return { is: TickBox, props: { role: type === 'switch' ? type : undefined } }
  switch (type) {
    case 'select':
      return { is: SelectBox, props: { options } }
    case 'number':
      return {
        is: NumberInput,
        props: { unit, asText, thousands: thousands || integer, inputmode: integer ? 'numeric' : 'decimal' },
      }
    case 'password':
      return { is: PasswordField, props: { maxlength: longestPassword } }
    case 'email':
      return { is: TextInput, props: { type, maxlength: longestEmail } }
    case 'tags':
      return { is: TagInput, props: { label } }
    case 'date':
      // Without `max`, browsers expect a year of six digits.
      return { is: TextInput, props: { type, min, max: max || '9999-12-31', placeholder: 'aaaa-mm-dd' } }
    default:
      return { is: TextInput, props: { type, min, max } }
  }
}
