/**
 * Returns a readable text colour for a brand: the one that the trainer has chosen, or if its contrast is too low, a
 * darker or lighter one. If that does not help, and the two colours can hardly be told apart, it is black or white.
 */
export function readableText(background: string, text: string): string {
  const end = luminance(text) < luminance(background) ? 0 : 255
  const shades = Array.from({ length: 21 }, (_, step) => step ? shifted(text, end, step / 20) : text)
  const readable = shades.find((shade) => contrast(background, shade) >= 4.5)
  if (readable || canBeToldApart(background, text)) return readable ?? text
  return contrast(background, '#ffffff') >= contrast(background, '#171c21') ? '#ffffff' : '#171c21'
}

/** Returns the CSS properties from which the style sheets make all colours of a brand. */
export function brandProperties(background: string, text: string) {
  const letters = readableText(background, text)
  const isLight = contrast(letters, '#000000') > contrast(letters, '#ffffff')
  return { '--brand': background, '--brand-text': letters, '--brand-text-light': isLight ? '1' : '0' }
}

export const canBeToldApart = (background: string, text: string): boolean => contrast(background, text) >= 3

/** Returns the contrast of two hex colours, from 1 (the same) to 21 (black on white). */
export function contrast(one: string, other: string): number {
  const [dark, light] = [luminance(one), luminance(other)].sort((a, b) => a - b) as [number, number]
  return (light + 0.05) / (dark + 0.05)
}

function luminance(hex: string): number {
  const [red, green, blue] = channels(hex).map((channel) => {
    const share = channel / 255
    return share <= 0.04045 ? share / 12.92 : ((share + 0.055) / 1.055) ** 2.4
  }) as [number, number, number]
  return 0.2126 * red + 0.7152 * green + 0.0722 * blue
}

/** Mixes a colour with black (0) or white (255). */
const shifted = (hex: string, end: number, share: number): string =>
  '#' + channels(hex)
    .map((channel) => Math.round(channel + (end - channel) * share).toString(16).padStart(2, '0'))
    .join('')

function channels(hex: string): number[] {
  const digits = hex.replace('#', '')
  const full = digits.length === 3 ? digits.replace(/./g, '$&$&') : digits.padEnd(6, '0')
  return [0, 2, 4].map((at) => parseInt(full.slice(at, at + 2), 16))
}
