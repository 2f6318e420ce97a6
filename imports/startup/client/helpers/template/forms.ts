/** Returns the attribute that selects the option with the stored value. */
export const selected = (a: unknown, b: unknown) => a === b ? 'selected' : ''
