/** The attribute of the option of a select box that holds the stored value. */
export const selected = (a: unknown, b: unknown) => a === b ? 'selected' : ''
