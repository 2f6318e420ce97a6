import { expect, it } from 'vitest'
import { followQuestions, unanswered } from '@/client/korvanaViews/loggedIn/professional/forms/shared/questions'

const asking = (...questions: string[]) => unanswered(questions.map((question) => ({ question })))

it('What was answered of a form stays with its questions when these are changed', () => {
  const before = asking('¿Edad?', '¿Algo más?', '¿Lesiones?', '¿Algo más?')
  const now = asking('¿Lesiones?', '¿Dónde entrenas?', '¿Algo más?', '¿Algo más?')
  const draft = { ...before, answers: ['34', 'Sí', 'Rodilla', 'No'] }
  followQuestions(draft, before, now)
  expect(draft).toEqual({ ...now, answers: ['Rodilla', '', 'Sí', 'No'] })
})

it('Answers that were begun before drafts named their questions stay in their places', () => {
  const copy = { asked: [], answers: ['40', '', 'No'] }
  followQuestions(copy, copy, asking('¿Edad?', '¿Algo más?', '¿Lesiones?'))
  expect(copy.answers).toEqual(['40', '', 'No'])
})
