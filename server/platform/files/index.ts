import type { Area } from '../area'
import { fileMethods, filePublications } from './methods'
import { sweepFiles } from './sweep'
import { sweepUploads } from './uploads'

/** Uploaded files, which all other areas use. */
export const files = {
  indexes: {
    // Indexed with the type, since each page requests logos and profile photos, and a team has many more body photos.
    Images: { fields: ['meta.clientId'], paired: [['meta.team', 'meta.type'], ['meta.professionalId', 'meta.type']] },
    Documents: { fields: ['meta.team'] },
    VoiceNotes: { fields: ['meta.to'], paired: [['meta.from', 'meta.to']] },
    uploads: { fields: ['file.meta.clientId', 'file.meta.from', 'file.meta.to'] },
    formerFiles: {},
  },
  methods: fileMethods,
  publications: filePublications,
  jobs: { sweepFiles, sweepUploads },
} satisfies Area
