/**
 * Browsers translate the page for people who know little Spanish. They put nodes of their own in the place of its
 * texts, and Vue would go on writing into texts that nobody sees any more. So a text that changes takes its place back,
 * where it is translated anew.
 */

/** The texts that went together, each with what stands in its place. */
type Exchange = [Text, ChildNode][]
const exchanges = new WeakMap<Node, Exchange>()

const isText = (node: Node): node is Text => node instanceof Text

new MutationObserver((changes) => {
  const within = new Map<Node, MutationRecord[]>()
  for (const change of changes) {
    const { target, removedNodes, addedNodes, previousSibling, nextSibling } = change
    const beside = [addedNodes[0], previousSibling, nextSibling].find((node) => node instanceof HTMLFontElement)
    if (beside) for (const text of [...removedNodes].filter(isText)) exchanges.set(text, [[text, beside]])
    else if (!within.get(target)?.push(change)) within.set(target, [change])
  }
  for (const [target, own] of within) {
    if (!own.some(({ removedNodes }) => [...removedNodes].some(isText))) continue
    const exchange = exchangeIn(target, own)
    for (const [text] of exchange) exchanges.set(text, exchange)
  }
}).observe(document, { childList: true, subtree: true })

/** Safari takes all texts of an element away, in any order, before it adds its own. */
function exchangeIn(target: Node, changes: MutationRecord[]): Exchange {
  const present = [...target.childNodes]
  const former: Node[] = [...present]
  // Back to what was there before.
  for (const { addedNodes, removedNodes, nextSibling } of changes.toReversed()) {
    const end = nextSibling ? former.indexOf(nextSibling) : former.length
    former.splice(end - addedNodes.length, addedNodes.length, ...removedNodes)
  }
  const [before, now] = [new Set(former), new Set<Node>(present)]
  const texts = former.filter(isText).filter((text) => !now.has(text))
  const standIns = present.filter(isText).filter((text) => !before.has(text))
  return texts.length === standIns.length ? texts.map((text, place) => [text, standIns[place]!]) : []
}

const nodeValue = Object.getOwnPropertyDescriptor(Node.prototype, 'nodeValue')!

Object.defineProperty(Text.prototype, 'nodeValue', {
  ...nodeValue,
  set(this: Text, text: string | null) {
    nodeValue.set!.call(this, text)
    if (this.parentNode) return
    // Another language may have another order, and nobody knows whose each of Safari's is: all go back.
    for (const [own, standIn] of exchanges.get(this) ?? []) standIn.replaceWith(own)
  },
})
