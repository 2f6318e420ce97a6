/**
 * Keeps texts up to date on a page that the browser translates, for people who know little Spanish. The browser
 * replaces the page's text nodes by its own, and Vue would go on writing into nodes that nobody sees any more. So a
 * text node that changes is put back, and the browser translates it again.
 */

/** Text nodes that were removed together, each with the node that has replaced it. */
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

/** Finds Safari's replacements. It removes all text nodes of an element, in any order, before it adds its own. */
function exchangeIn(target: Node, changes: MutationRecord[]): Exchange {
  const present = [...target.childNodes]
  const former: Node[] = [...present]
  // Undoes the changes one by one, to find the former child nodes.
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
    // All text nodes of the element are put back: another language may have another order, and Safari does not show
    // which of its nodes replaces which.
    for (const [own, standIn] of exchanges.get(this) ?? []) standIn.replaceWith(own)
  },
})
