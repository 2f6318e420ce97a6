/** The most weeks that a task is repeated for. */
export const mostWeeks = 52

export const mostWeeksRule = `Una tarea se puede repetir como máximo ${mostWeeks} semanas.`
