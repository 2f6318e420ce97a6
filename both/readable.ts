/** A brand's text colour is the trainer's choice, as long as it can be told from the brand's main colour. */
export function readableText(background: string, text: string): string {
  if (contrast(background, text) >= 3) return text
  return contrast(background, '#ffffff') >= contrast(background, '#171c21') ? '#ffffff' : '#171c21'
}

/** Contrast of two hex colours, from 1 (the same) to 21 (black on white). */
function contrast(one: string, other: string): number {
  const [dark, light] = [luminance(one), luminance(other)].sort((a, b) => a - b) as [number, number]
  return (light + 0.05) / (dark + 0.05)
}

function luminance(hex: string): number {
  const digits = hex.replace('#', '')
  const full = digits.length === 3 ? digits.replace(/./g, '$&$&') : digits.padEnd(6, '0')
  const [red, green, blue] = [0, 2, 4].map((at) => {
    const share = parseInt(full.slice(at, at + 2), 16) / 255
    return share <= 0.04045 ? share / 12.92 : ((share + 0.055) / 1.055) ** 2.4
  }) as [number, number, number]
  return 0.2126 * red + 0.7152 * green + 0.0722 * blue
}
