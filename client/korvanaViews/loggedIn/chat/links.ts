/** A sign that ends a sentence does not end an address. */
const address = /(\b(?:https?|ftp|file):\/\/[-\w+&@#/%?=~|!:,.;]*[-\w+&@#/%=~|])/i

/** A text cut into its web addresses and what stands between them. */
export const piecesOf = (text: string): { text: string; isLink: boolean }[] =>
  text.split(address).map((piece, index) => ({ text: piece, isLink: index % 2 === 1 })).filter((piece) => piece.text)
