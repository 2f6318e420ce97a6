import { expect, it } from 'vitest'
import { followQuestions, unanswered } from '@/client/korvanaViews/loggedIn/professional/forms/shared/questions'

const asking = (...questions: string[]) => unanswered(questions.map((question) => ({ question })))

it('Answers stay with their questions when the questions of a form are changed', () => {
  const before = asking('¿Edad?', '¿Algo más?', '¿Lesiones?', '¿Algo más?')
  const now = asking('¿Lesiones?', '¿Dónde entrenas?', '¿Algo más?', '¿Algo más?')
  const draft = { ...before, answers: ['34', 'Sí', 'Rodilla', 'No'] }
  followQuestions(draft, before, now)
  expect(draft).toEqual({ ...now, answers: ['Rodilla', '', 'Sí', 'No'] })
})

it('Answers in an older draft, which does not name its questions, keep their places', () => {
  const copy = { asked: [], answers: ['40', '', 'No'] }
  followQuestions(copy, copy, asking('¿Edad?', '¿Algo más?', '¿Lesiones?'))
  expect(copy.answers).toEqual(['40', '', 'No'])
})
