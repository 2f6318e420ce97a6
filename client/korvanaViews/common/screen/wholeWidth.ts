import { useBodyClass } from './bodyClass'

/** For a screen that uses the whole width, with margins of its own: the layout's are gone while it is shown. */
export const useWholeWidth = (): void => useBodyClass('layout-h-nm')
