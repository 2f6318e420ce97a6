import type { Area } from '../area'
import { fileMethods, filePublications } from './methods'

/** The uploaded files, which all areas use. */
export const files = {
  indexes: {
    Images: { fields: ['meta.team', 'meta.professionalId', 'meta.clientId'] },
    Documents: { fields: ['meta.team'] },
    VoiceNotes: { fields: ['meta.from', 'meta.to'] },
    uploads: {},
  },
  methods: fileMethods,
  publications: filePublications,
} satisfies Area
