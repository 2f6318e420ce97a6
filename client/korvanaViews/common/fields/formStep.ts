/** One step of a form that asks for a few things at a time. */
export interface FormStep<Field extends string = string> {
  /** Names the step in the address; the first one needs no name. */
  id: string
  heading?: string
  text?: string
  /** What has to be filled in here. */
  fields: readonly Field[]
  /** Its only answer leads on, so that there is nothing else to press. */
  goesOnByItself?: true
}
