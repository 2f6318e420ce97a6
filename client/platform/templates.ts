import { type Component, markRaw, shallowReactive, shallowRef } from 'vue'

/**
 * Layouts, screens and bundles of dialogs by their name; each is loaded when it is first shown. Whoever adds some
 * extends this interface by them, so that a name compiles only while a file stands behind it.
 */
export interface Templates {}

export type TemplateName = keyof Templates
export type Known<Names extends string[]> = Record<Names[number], true>

type Loader = () => Promise<{ default: Component }>

const loaders = new Map<string, Loader>()
const loaded = shallowReactive(new Map<TemplateName, Component>())

/** Gives their names. */
export function addTemplates<Name extends string>(added: Record<Name, Loader>): Name[] {
  for (const name in added) loaders.set(name, added[name])
  return Object.keys(added) as Name[]
}

/** The template, once it has been loaded. */
export const template = (name: TemplateName): Component | undefined => loaded.get(name)

export async function loadTemplate(name: TemplateName): Promise<void> {
  if (!loaded.has(name)) loaded.set(name, markRaw((await loaders.get(name)!()).default))
}

/** The route that a person is waiting for: `AppProgress` tells so, and the menus mark it already. */
export const awaited = shallowRef<{ name: string }>()

export async function awaitScreen(name: string, files: Promise<unknown>): Promise<void> {
  const screen = { name }
  awaited.value = screen
  try {
    await files
  } finally {
    // Who has gone elsewhere meanwhile no longer waits for this one.
    if (awaited.value === screen) awaited.value = undefined
  }
}
