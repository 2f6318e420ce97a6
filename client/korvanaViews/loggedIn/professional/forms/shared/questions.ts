import type { FormQuestion } from '@/collections/forms'

/** Questions are known again by their words, of which two may have the same. */
export const keysOf = (questions: readonly FormQuestion[]): string[] => questions.map(({ question }, index) =>
  `${questions.slice(0, index).filter((each) => each.question === question).length} ${question}`)

export interface Answers {
  /** The keys of the questions, in whose order the answers are. */
  asked: string[]
  answers: string[]
}

export function unanswered(questions: readonly FormQuestion[]): Answers {
  const asked = keysOf(questions)
  return { asked, answers: asked.map(() => '') }
}

/** The form has been changed since its answers were begun: each stays with its question. */
export function followQuestions(copy: Answers, _before: Answers, { asked }: Answers): void {
  // Answers that the version before has kept do not say to what: they stay in their places.
  const known = copy.asked.length ? copy.asked : asked
  const typed = new Map(known.map((key, index) => [key, copy.answers[index]]))
  copy.answers = asked.map((key) => typed.get(key) ?? '')
  copy.asked = asked
}
