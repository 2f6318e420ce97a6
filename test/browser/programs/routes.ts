import { idOf, type Ways } from '../walk/ways'

export default {
  libraryProgramsView: {
    async params(line) {
      await line.subscribe('allPrograms')
      return { programId: idOf(line.cache.collection('programs').findOne(({ weeksCounter }) => weeksCounter === 4)) }
    },
  },
} satisfies Ways
