/** A browser may refuse its storage or have it full: what was to be kept then lasts as long as the page. */

export function readStored(name: string): string | null {
  try {
    return localStorage.getItem(name)
  } catch {
    return null
  }
}

export function writeStored(name: string, text: string): void {
  try {
    localStorage.setItem(name, text)
  } catch (error) {
    console.warn(`${name} could not be stored`, error)
  }
}
