import { computed } from 'vue'
import { type GridColumn, sorted } from '@/client/korvanaViews/common/grid/grid'
import { authorColumn } from '@/client/korvanaViews/common/library/authorColumn'
import { useClientFile } from '@/client/korvanaViews/loggedIn/professional/clients/shared/clientFile'
import { FilesForClients } from '@/client/platform/collections'
import { subscribe } from '@/client/platform/connection/subscriptions'
import type { FileForClients } from '@/collections/files'

/** The team's documents, and which of them the client of the open file can read. */

const name: GridColumn<FileForClients> = { id: 'name', header: 'Nombre', value: (entry) => entry.name, phone: 'title' }

export const documentColumns: GridColumn<FileForClients>[] = [
  name,
  { id: 'description', header: 'Descripción', value: ({ description }) => description, prose: true },
  {
    id: 'visibility',
    header: 'Visibilidad',
    value: ({ visibleAllClients }) => (visibleAllClients ? 'Todos los clientes' : 'No visible por defecto'),
    labelled: true,
  },
  authorColumn(),
]

/** Subscribes to the team's documents and their files. The result is true once they are loaded. */
export function subscribeDocuments() {
  const subscriptions = [subscribe('allFilesForTrainer'), subscribe('docsForTrainer')]
  return computed(() => subscriptions.every(({ ready }) => ready.value))
}

export function useSharedDocuments() {
  const { clientId, client, ready: clientReady } = useClientFile()
  const documentsReady = subscribeDocuments()
  const ready = computed(() => clientReady.value && documentsReady.value)

  const entries = computed(() => sorted(FilesForClients.find(), name, false))
  const forAll = computed(() => entries.value.filter(({ visibleAllClients }) => visibleAllClients))
  const oneByOne = computed(() => entries.value.filter(({ visibleAllClients }) => !visibleAllClients))
  const isGiven = ({ _id }: FileForClients) => client.value?.documents?.includes(_id)

  return {
    clientId,
    client,
    ready,
    readable: computed(() => [...oneByOne.value.filter(isGiven), ...forAll.value]),
    others: computed(() => oneByOne.value.filter((entry) => !isGiven(entry))),
  }
}
