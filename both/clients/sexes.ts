/** Maps the stored values of `gender` to one word for each sex: records have two for each. */
export const sexes = { female: 'woman', woman: 'woman', male: 'man', man: 'man' } as const
