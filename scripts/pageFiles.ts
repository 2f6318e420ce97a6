import type { Rolldown } from 'vite'

type Groups = NonNullable<Exclude<Rolldown.OutputOptions['codeSplitting'], boolean | undefined>['groups']>
type Graph = Pick<Rolldown.PluginContext, 'getModuleInfo'>

const agenda = /\/(dashboardClient|workoutViewForClientsModal)\.vue$/
/** The screens that `prepareTraining` loads ahead, and their dialogs. */
const training =
  /\/(workoutView|workoutModalsForClient|cardioView|liveSessionViewClient|newCustomEventClient)\.vue$/
const trainerStart = /\/(dashboardProfessional|dashboardPtModals|clients|clientsModals)\.vue$/
/**
 * The screens of clients and visitors. `styleResources` is for developers, and would add the trainer's tables to a
 * client's first visit.
 */
const seenByOthers = /\/(loggedIn\/(client|chat)|exposed(?!\/styleResources))\//

/**
 * Splits the page into files. Each file costs a phone a round trip, so modules that are needed together are in one. A
 * group includes all that its modules import, unless an earlier group has it. The rest is loaded with the screens that
 * need it, so a first visit grows only by what its own screens import.
 */
export const pageFiles: Groups = [
  { name: 'start', tags: ['$initial'] },
  { name: 'forms', test: /\/(AppForm|FormField)\.vue$/ },
  { name: 'bars', test: /\/layouth\.vue$/ },
  // Modules that a client's agenda and workouts share with other people's screens.
  {
    debugName: 'basics',
    test: (id) => !id.includes('/loggedIn/client/'),
    name: (id, graph) => ([agenda, training].some((screens) => isImportedBy(screens, id, graph)) ? 'basics' : null),
  },
  { name: 'agenda', test: agenda },
  { name: 'training', test: training },
  // Small modules that many screens share. None of them may import a big library.
  { name: 'widgets', test: /korvanaViews\/common\/(screen|people|pictures)\//, minShareCount: 3 },
  // The trainer's first screens. Modules that other people's screens need too have a file of their own, `shared`.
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
