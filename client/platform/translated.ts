/**
 * Browsers translate the page for people who know little Spanish. They put elements of their own in the place of its
 * texts, and Vue would go on writing into texts that nobody sees any more. So a text that changes takes its place back,
 * where it is translated anew.
 */
const standIns = new WeakMap<Node, ChildNode>()

new MutationObserver((changes) => {
  for (const { removedNodes, addedNodes, previousSibling, nextSibling } of changes) {
    const standIn = [addedNodes[0], previousSibling, nextSibling].find((node) => node instanceof HTMLFontElement)
    if (standIn) for (const node of removedNodes) if (node instanceof Text) standIns.set(node, standIn)
  }
}).observe(document, { childList: true, subtree: true })

const nodeValue = Object.getOwnPropertyDescriptor(Node.prototype, 'nodeValue')!

Object.defineProperty(Text.prototype, 'nodeValue', {
  ...nodeValue,
  set(this: Text, text: string | null) {
    nodeValue.set!.call(this, text)
    if (!this.isConnected) standIns.get(this)?.replaceWith(this)
  },
})
