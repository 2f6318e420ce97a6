/**
 * Limits of concurrency: how much work of a kind runs at once, while the rest waits. They protect memory, and resources
 * that can serve several at once. The server's thread and the embedded database serve one at a time, in turns
 * (`turns.ts`). Work that must not overlap uses a `KeyedLock`.
 */

export const ofPerson = {
  /** The documents of a list are in memory until they are sent. */
  listsRead: 20,
  /** PostgreSQL has ten connections for reading and ten for writing. One address gets at most half of them. */
  connectionsForReading: 3,
  connectionsForWriting: 1,
  /** Mail servers refuse clients with dozens of connections, so one person's mails must not take them all. */
  mails: 4,
}

export const ofPage = {
  /** Calls marked as `unordered`. All others run one by one. A call takes up to 100 times the memory of its text. */
  unorderedCalls: 4,
}

export const ofAll = {
  /** A picture is in memory as a whole while it is checked. */
  pictures: 1,
  /** Node.js has four threads for hashes, files and compression together. */
  hashes: 2,
  /** More than there are threads, so these go on while the main thread is busy. With half, all takes twice as long. */
  compressedMessages: 8,
  /** After an outage, the lists of all pages are read again. Calls and new pages must not wait for all of them. */
  renewedLists: 50,
  /** The push service refuses too many requests. Notices for all clients of a large studio would be lost. */
  notices: 10,
}
