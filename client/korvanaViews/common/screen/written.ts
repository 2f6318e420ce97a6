type Passage =
  | { type: 'heading' | 'text'; text: string }
  | { type: 'list'; isNumbered: boolean; items: ListItem[] }

interface ListItem {
  /** The number as it was typed, in a numbered list. */
  number?: string
  amount?: string
  text: string
}

/** Matches an item of a list. A line of dashes is not an item. */
const item = /^(?:[-–•·]\s*|[*—]\s+|(\d{1,2})[.)]\s+)([^\s–—•·-].*)$/
/** Matches the amount before an item, but no part of a phone number, of "12:30" or of "3x10". */
const amount = /^(?:\d+(?:[.,/–-]\d+)*|[½¼¾])(?:\s?(?:kg|gr?|mg|ml|cl|l)(?=\s|$)|%|(?=\s+[^\s\d½¼¾]|$))/

/** Matches a short line that does not end like a sentence. */
const title = /^.{0,58}[^.,;!?]$/

/** True for a short line ending with a colon, and for one above a list, unless a sentence or the list goes on there. */
function isHeading(line: string, before = '', after = ''): boolean {
  if (line.endsWith(':')) return line.length < 60
  const [next, number = '1'] = item.exec(after) ?? []
  const goesOn = Number(number) > 1 || before && /^\p{Ll}/u.test(line)
  return !!next && !goesOn && title.test(line)
}

/** Returns the headings, lists and paragraphs of a text that was typed with dashes and numbers, such as a recipe. */
export function passagesOf(written: string): Passage[] {
  const passages: Passage[] = []
  const lines = written.split('\n').map((line) => line.trim())
  for (const [index, line] of lines.entries()) {
    const last = passages.at(-1)
    const [, number, text] = item.exec(line) ?? []
    if (text) {
      const [quantity] = (!number && amount.exec(text)) || []
      const entry = { number, amount: quantity, text: text.slice(quantity?.length ?? 0) }
      if (last?.type === 'list' && last.isNumbered === !!number) last.items.push(entry)
      else passages.push({ type: 'list', isNumbered: !!number, items: [entry] })
    } else if (isHeading(line, lines[index - 1], lines[index + 1])) passages.push({ type: 'heading', text: line })
    else if (line && lines[index - 1] && last?.type === 'text') last.text += `\n${line}`
    else if (line) passages.push({ type: 'text', text: line })
  }
  return passages
}
