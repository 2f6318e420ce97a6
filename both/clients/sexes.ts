/** What is stored as somebody's gender, in one word for each. */
export const sexes = { female: 'woman', woman: 'woman', male: 'man', man: 'man' } as const
