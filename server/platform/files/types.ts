/** The types that pages may show or play, with the first bytes of their files. A file's name could say anything. */
const signatures: [type: string, start: RegExp][] = [
  ['image/png', /^\x89PNG\r\n/],
  ['image/jpeg', /^\xff\xd8\xff/],
  ['image/gif', /^GIF8[79]a/],
  ['image/webp', /^RIFF.{4}WEBP/s],
  ['image/avif', /^.{4}ftypavi[fs]/s],
  ['audio/wav', /^RIFF.{4}WAVE/s],
  ['audio/mpeg', /^(ID3|\xff[\xf2\xf3\xfb])/],
  ['audio/ogg', /^OggS/],
  ['audio/mp4', /^.{4}ftypM4A/s],
  ['application/pdf', /^.{0,7}%PDF-/s],
]
/** The phones' own format, which few browsers show. */
const ofPhones: typeof signatures[number] = ['image/heic', /^.{4}ftyp(hei[cmsx]|hev[cmsx]|mif1|msf1)/s]
export const longestSignature = 12

/** The types of `signatures`. A stored file has one of them only if its first bytes match. */
const shown = new Set(signatures.map(([type]) => type))
export const isShown = (type: string) => shown.has(type)

export const isPicture = (type: string) => isShown(type) && type.startsWith('image/')

/** Types of documents and recordings that no browser runs as a script, a style sheet or a page. */
const inert = [
  /^text\/(plain|csv)$/,
  /^application\/(pdf|zip|rtf|msword|vnd\.ms-(excel|powerpoint))$/,
  /^application\/vnd\.(openxmlformats-officedocument|oasis\.opendocument)\.[a-z.]+$/,
  /^(image|audio|video)\/[\w.-]+$/,
]

/** Returns the `Content-Type` of a file. A type that might run becomes a neutral one. */
export const servedType = (type: string) => (inert.some((kind) => kind.test(type)) ? type : 'application/octet-stream')

/**
 * Returns the type to store, by the first bytes of the file. If none match, the browser's type is used, but none of
 * `signatures`: such a file would have matched.
 */
export function typeOf(start: Buffer, said: string): string {
  const told = [...signatures, ofPhones].find(([, signature]) => signature.test(start.toString('latin1')))?.[0]
  return told ?? (isShown(said) || !/^[\w.+-]+\/[\w.+-]+$/.test(said) ? 'application/octet-stream' : said)
}
