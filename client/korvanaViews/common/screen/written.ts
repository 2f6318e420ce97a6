export type Passage =
  | { type: 'heading' | 'text'; text: string }
  | { type: 'list'; items: { amount?: string; text: string }[]; /** Of a numbered one. */ start?: number }

const item = /^(?:[-–•·]\s*|\*\s+|(\d{1,2})[.)]\s+)(\S.*)$/
const amount = /^[\d½¼¾][\d.,/-]*(?:\s?(?:kg|gr?|mg|ml|cl|l)(?=\s)|%)?/

/** Without the end of a sentence. */
const title = /^.{0,58}[^.,;!?]$/

/** What somebody has typed with dashes and numbers, as a recipe: its headings, lists and paragraphs. */
export function passagesOf(written: string): Passage[] {
  const passages: Passage[] = []
  const lines = written.split('\n').map((line) => line.trim())
  for (const [index, line] of lines.entries()) {
    const last = passages.at(-1)
    const [, number, text] = item.exec(line) ?? []
    if (text) {
      const [quantity] = (!number && amount.exec(text)) || []
      const entry = { amount: quantity, text: text.slice(quantity?.length ?? 0) }
      if (last?.type === 'list' && !last.start === !number) last.items.push(entry)
      else passages.push({ type: 'list', items: [entry], ...number && { start: Number(number) } })
    } else if (line.endsWith(':') ? line.length < 60 : title.test(line) && item.test(lines[index + 1] ?? '')) {
      passages.push({ type: 'heading', text: line })
    } else if (line && lines[index - 1] && last?.type === 'text') last.text += `\n${line}`
    else if (line) passages.push({ type: 'text', text: line })
  }
  return passages
}
