/** Matches a web address. Punctuation at the end of a sentence is not part of it. */
const address = /(\b(?:https?|ftp|file):\/\/[-\w+&@#/%?=~|!:,.;]*[-\w+&@#/%=~|])/i

/** Splits a text into its web addresses and the text between them. */
export const piecesOf = (text: string): { text: string; isLink: boolean }[] =>
  text.split(address).map((piece, index) => ({ text: piece, isLink: index % 2 === 1 })).filter((piece) => piece.text)
