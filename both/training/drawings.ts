/**
 * Each exercise of the shared catalogue is drawn twice, at the start and at the end of its movement. The drawings are
 * files of the page itself, and have no record.
 */

export const cataloguePrefix = 'korvana-'

/** The ids of its drawings; none for an exercise that a trainer has written. */
export const drawingsOf = (exerciseId: string): string[] =>
  exerciseId.startsWith(cataloguePrefix) ? [`${exerciseId}-start`, `${exerciseId}-end`] : []

export const isDrawing = (imageId: string): boolean => /^korvana-.+-(start|end)$/.test(imageId)

export const drawingAddress = (imageId: string): string => `/img/exercises/${imageId}.webp`
