/** A step of a form that asks for a few things at a time. */
export interface FormStep<Field extends string = string> {
  /** The step's name in the address. The first step is not named there. */
  id: string
  heading?: string
  text?: string
  /** The fields of this step. */
  fields: readonly Field[]
  /** True if the step has no button, since its only answer leads on. */
  goesOnByItself?: true
}
