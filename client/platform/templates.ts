import { type Component, markRaw, shallowReactive, shallowRef } from 'vue'

/**
 * The names of layouts, screens and bundles of dialogs, which are loaded when they are first shown. Code that adds some
 * also extends this interface, so that only the names of existing files compile.
 */
export interface Templates {}

export type TemplateName = keyof Templates
export type Known<Names extends string[]> = Record<Names[number], true>

type Loader = () => Promise<{ default: Component }>

const loaders = new Map<string, Loader>()
const loaded = shallowReactive(new Map<TemplateName, Component>())

/** Adds templates, and returns their names. */
export function addTemplates<Name extends string>(added: Record<Name, Loader>): Name[] {
  for (const name in added) loaders.set(name, added[name])
  return Object.keys(added) as Name[]
}

/** Returns a template, once it has been loaded. */
export const template = (name: TemplateName): Component | undefined => loaded.get(name)

export async function loadTemplate(name: TemplateName): Promise<void> {
  if (!loaded.has(name)) loaded.set(name, markRaw((await loaders.get(name)!()).default))
}

/** The route that is being loaded. `AppProgress` shows a progress bar, and the menus mark the route already. */
export const awaited = shallowRef<{ name: string }>()

export async function awaitScreen(name: string, files: Promise<unknown>): Promise<void> {
  const screen = { name }
  awaited.value = screen
  try {
    await files
  } finally {
    // Unless the person has gone to another screen meanwhile.
    if (awaited.value === screen) awaited.value = undefined
  }
}
