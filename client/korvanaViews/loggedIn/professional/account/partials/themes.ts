import type { Professional } from '@/collections/professionals'

/** A pair of colours that trainers can choose for their brand. */
interface ThemePreset {
  value: string
  label: string
  main: string
  text: string
}

const preset = (value: string, label: string, main: string, text: string): ThemePreset => ({ value, label, main, text })

export const presets: readonly ThemePreset[] = [
  preset('1', 'Original', '#0EC9FF', '#4A4A4A'),
  preset('2', 'Esmeralda', '#0EFF7B', '#0A2400'),
  preset('3', 'Lirio', '#FF7AD5', '#4A4A4A'),
  preset('4', 'Ambar', '#FF9513', '#4A4A4A'),
  preset('5', 'Abeja', '#FFEA13', '#191919'),
  preset('6', 'Aguamarina', '#00FFD2', '#4A4A4A'),
  preset('7', 'Coral', '#FF758D', '#003181'),
  preset('8', 'Carmesí', '#F02300', '#2E2222'),
  preset('9', 'Lavanda', '#A159FF', '#21004D'),
  preset('10', 'Zafiro', '#5671FF', '#003181'),
]

export type Colours = Pick<ThemePreset, 'main' | 'text'>

/** Returns the trainer's stored colours, or those of the first preset if there are none. */
export function coloursOf({ personalData: { colorBackground = '', colorText = '' } }: Professional): Colours {
  const isChosen = [colorBackground, colorText].every((colour) => /^#[\da-f]{6}$/i.test(colour))
  const { main, text } = isChosen ? { main: colorBackground, text: colorText } : presets[0]!
  return { main: main.toUpperCase(), text: text.toUpperCase() }
}
