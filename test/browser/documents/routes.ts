import type { Ways } from '../walk/ways'

export default {
  libraryDocumentsView: { params: { docId: 'new' } },
} satisfies Ways
