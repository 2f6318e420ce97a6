import { type Component, markRaw, shallowReactive } from 'vue'

/**
 * Layouts, screens, dialogs and partials by their name, which is that of their file. Each is loaded when it is first
 * shown. They begin in lower case, but for the few named here: other files hold the components of which they are made.
 */
const files = import.meta.glob<{ default: Component }>([
  '/client/korvanaViews/**/[a-z]*.vue',
  '/client/korvanaViews/**/{AppRedirect,Billing,Chat}.vue',
  '/imports/templates/common/layout*.vue',
])

const loaders = new Map(Object.entries(files).map(([path, load]) => [path.replace(/^.*\/|\.vue$/g, ''), load]))
const loaded = shallowReactive(new Map<string, Component>())

/** Makes a template known that lies elsewhere, so that only pages which use it carry its name. */
export function addTemplate(name: string, load: () => Promise<{ default: Component }>): void {
  loaders.set(name, load)
}

/** The template, once it has been loaded. */
export const template = (name: string | undefined): Component | undefined =>
  (name === undefined ? undefined : loaded.get(name))

/** Loads a template; a name that no file has gives nothing to draw. */
export async function loadTemplate(name: string | undefined): Promise<void> {
  const load = name !== undefined && !loaded.has(name) && loaders.get(name)
  if (load) loaded.set(name, markRaw((await load()).default))
}
