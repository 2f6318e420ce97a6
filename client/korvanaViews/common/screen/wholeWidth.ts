import { useBodyClass } from './bodyClass'

/** Removes the layout's margins while a screen is shown that uses the whole width, with margins of its own. */
export const useWholeWidth = (): void => useBodyClass('layout-h-nm')
