export interface Mail {
  to: string
  /** A letter that is sent again keeps it, and mail programs show such copies as one. */
  id?: string
  /** Says nothing but what Korvana says to everybody: an address that nobody has confirmed gets no other mail. */
  isFixed?: true
  /** The name that stands before the address of the settings, which most readers would not know. */
  sender?: string
  /** When it was written, if it has waited since. */
  date?: Date
  subject: string
  text: string
  html?: string
  /** Pictures that the markup shows by `cid:`. */
  attachments?: { cid: string; filename: string; contentType: string; content: Buffer }[]
}
