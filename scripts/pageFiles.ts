import type { Rolldown } from 'vite'

type Groups = NonNullable<Exclude<Rolldown.OutputOptions['codeSplitting'], boolean | undefined>['groups']>
type Graph = Pick<Rolldown.PluginContext, 'getModuleInfo'>

const agenda = /\/(dashboardClient|workoutViewForClientsModal)\.vue$/
const training = /\/(workoutView|workoutModalsForClient)\.vue$/
const trainerStart = /\/(dashboardProfessional|dashboardPtModals|clients|clientsModals)\.vue$/
const seenByOthers = /\/(loggedIn\/(client|chat)|exposed)\//

/**
 * How the page is cut into files. Each costs a phone a way to the server and back, so what is needed together travels
 * together. A group takes along all that its modules import, unless an earlier group has it; what none takes is
 * loaded with the screens that need it. A first visit thus grows only by what its own screens import.
 */
export const pageFiles: Groups = [
  { name: 'start', tags: ['$initial'] },
  { name: 'forms', test: /\/(AppForm|FormField)\.vue$/ },
  { name: 'bars', test: /\/layouth\.vue$/ },
  // What a client's screens share with everybody else's.
  {
    debugName: 'basics',
    test: (id) => !id.includes('/loggedIn/client/'),
    name: (id, graph) => ([agenda, training].some((screens) => isImportedBy(screens, id, graph)) ? 'basics' : null),
  },
  { name: 'agenda', test: agenda },
  { name: 'training', test: training },
  // Small ones that many screens share. None of them may import a big library.
  { name: 'widgets', test: /korvanaViews\/common\/(screen|people|pictures)\//, minShareCount: 3 },
  // What a trainer begins with: first that part of it which others need too.
  {
    debugName: 'shared',
    name: (id, graph) =>
      isImportedBy(trainerStart, id, graph) && isImportedBy(seenByOthers, id, graph) ? 'shared' : null,
  },
  { name: 'trainer', test: trainerStart },
]

function isImportedBy(screens: RegExp, id: string, graph: Graph): boolean {
  const reached = new Set([id])
  for (const module of reached) {
    for (const importer of graph.getModuleInfo(module)?.importers ?? []) reached.add(importer)
  }
  return [...reached].some((module) => screens.test(module))
}
