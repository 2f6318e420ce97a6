/**
 * Limits of concurrency: so many pieces of work run at once; the others wait for a place. That is for what has several
 * places, and for memory. The server's thread and the embedded database have one: there all take turns, without a
 * number (`turns.ts`). What must not happen twice at once takes a `KeyedLock`.
 */

export const ofPerson = {
  /** Each list has its documents in memory until they are sent. */
  listsRead: 20,
  /** PostgreSQL has ten connections for reading and ten for writing, and all at one address get half of them. */
  connectionsForReading: 3,
  connectionsForWriting: 1,
  /** Mail servers turn away whoever comes with dozens of connections: one person's mails must not take them all. */
  mails: 4,
}

export const ofPage = {
  /** A call that has begun takes up to a hundred times the memory of its text. The others run one after the other. */
  unorderedCalls: 4,
}

export const ofAll = {
  /** A picture is in memory as a whole while it is looked at. */
  pictures: 1,
  /** Node.js has four threads for hashes, files and compression together. */
  hashes: 2,
  /** While the server's own thread is busy, they have the next ones at hand: half as many take twice as long. */
  compressedMessages: 8,
  /** After an outage the lists of all pages are read again, and calls and new pages must not wait for them all. */
  renewedLists: 50,
  /** The push service turns away who asks too much: what is for all clients of a large studio would be lost. */
  notices: 10,
}
