import type { FormQuestion } from '@/collections/forms'

/** Returns a key for each question: its text, after the number of earlier questions with the same text. */
export const keysOf = (questions: readonly FormQuestion[]): string[] => questions.map(({ question }, index) =>
  `${questions.slice(0, index).filter((each) => each.question === question).length} ${question}`)

export interface Answers {
  /** The keys of the questions, in the same order as the answers. */
  asked: string[]
  answers: string[]
}

export function unanswered(questions: readonly FormQuestion[]): Answers {
  const asked = keysOf(questions)
  return { asked, answers: asked.map(() => '') }
}

/** Keeps each answer with its question if the form was changed after the first answers were typed. */
export function followQuestions(copy: Answers, _before: Answers, { asked }: Answers): void {
  // A draft from the previous version has answers without keys. They stay in their places.
  const known = copy.asked.length ? copy.asked : asked
  const typed = new Map(known.map((key, index) => [key, copy.answers[index]]))
  copy.answers = asked.map((key) => typed.get(key) ?? '')
  copy.asked = asked
}
