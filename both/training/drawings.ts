/**
 * The drawings of the exercises in the shared catalogue: two for each, at the start and at the end of the movement.
 * They are static files of the page, and have no record.
 */

export const cataloguePrefix = 'korvana-'

/** Returns the ids of an exercise's drawings. A trainer's own exercise has none. */
export const drawingsOf = (exerciseId: string): string[] =>
  exerciseId.startsWith(cataloguePrefix) ? [`${exerciseId}-start`, `${exerciseId}-end`] : []

export const isDrawing = (imageId: string): boolean => /^korvana-.+-(start|end)$/.test(imageId)

export const drawingAddress = (imageId: string): string => `/img/exercises/${imageId}.webp`
