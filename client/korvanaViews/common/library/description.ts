/** Returns as much of a description as a library's grid shows. */
export const excerpt = (text = '') => (text.length < 300 ? text : `${text.slice(0, 300)}...`)
