import { idOf, type Ways } from '../walk/ways'

export default {
  videoSessionsForClientView: {
    async params(line) {
      await line.subscribe('videoSessionsClient')
      return { videoSessionId: idOf(line.cache.collection('videoSessions').findOne()) }
    },
  },
} satisfies Ways
