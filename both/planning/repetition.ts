/** Weeks for which a task can be repeated. */
export const mostWeeks = 52

export const mostWeeksRule = `Una tarea se puede repetir como máximo ${mostWeeks} semanas.`
