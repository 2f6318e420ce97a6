import { fixture, type MethodSamples, type PublicationSamples } from '../rights/sample'

const written = { name: 'Yoga', url: '', description: '', tags: [], visibility: -1 as const }
const video = fixture(({ insert, authored }) => insert('videoSessions', { ...written, ...authored }))

export const methods: MethodSamples = {
  addVideoSessionPrivate: { by: 'trainer', args: () => [written] },
  updateVideoSession: { by: 'trainer', args: async (own) => [written, await video(own)] },
  removeVideoSession: { by: 'trainer', args: async (own) => [await video(own)] },
}

export const publications: PublicationSamples = {
  videoSessions: { by: 'trainer', given: ({ team }) => video(team) },
  videoSessionsClient: { by: 'client', given: ({ team }) => video(team) },
  videoSessionById: { by: 'trainer', args: async ({ team }) => [await video(team)] },
  allVideoSessions: { by: 'trainer', given: ({ team }) => video(team), args: () => ['', 12, [], 'or'] },
}
