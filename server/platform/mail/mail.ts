export interface Mail {
  to: string
  /** The beginning of the `Message-ID`. If a mail is sent again with the same one, mail programs show both as one. */
  id?: string
  /** True for a mail that says only what Korvana says to everybody. An unconfirmed address gets no other mails. */
  isFixed?: true
  /** The sender's name, beside the address of the settings, which most readers would not know. */
  sender?: string
  /** When the mail was written, if it has waited since then. */
  date?: Date
  subject: string
  text: string
  html?: string
  /** Pictures that the HTML shows by `cid:`. */
  attachments?: { cid: string; filename: string; contentType: string; content: Buffer }[]
}
