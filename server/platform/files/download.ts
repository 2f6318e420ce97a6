import { open } from 'node:fs/promises'
import type { IncomingMessage, ServerResponse } from 'node:http'
import { basename } from 'node:path'
import { pipeline } from 'node:stream/promises'
import type { Caller } from '@/both/platform/caller'
import type { StoredFile } from '@/collections/files'
import { isShown, servedType } from './types'

interface Sent {
  file: StoredFile
  path: string
  /** True if everybody may have the file. */
  isPublic: boolean
  /** True for a picture that is shown until the right one arrives. Browsers have to ask for a newer one each time. */
  isForNow: boolean
  readers: Caller['kind'][]
  /** True if the browser is to save the file instead of showing it. */
  save: boolean
}

/** Sends a stored file, or the part of it that a player requests. */
export async function sendFile(request: IncomingMessage, response: ServerResponse, sent: Sent): Promise<void> {
  const stored = await open(sent.path)
  try {
    const { size } = await stored.stat()
    const tag = `"${basename(sent.path)}"`
    const headers = { ...headersOf(sent), ETag: tag }
    if (request.headers['if-none-match']?.includes(tag)) return void response.writeHead(304, headers).end()

    const known = request.headers['if-range'] ?? tag
    const range = known === tag ? rangeOf(request.headers.range, size) : undefined
    const { start, end } = range ?? { start: 0, end: size - 1 }
    if (start > end) return void response.writeHead(416, { 'Content-Range': `bytes */${size}` }).end()

    response.writeHead(range ? 206 : 200, {
      ...headers,
      'Content-Length': end - start + 1,
      ...(range && { 'Content-Range': `bytes ${start}-${end}/${size}` }),
    })
    if (request.method === 'HEAD') return void response.end()
    await pipeline(stored.createReadStream({ start, end, autoClose: false }), response)
  } finally {
    await stored.close()
  }
}

/** Returns the requested bytes, or `undefined` for the whole file, as for a request that is not understood. */
function rangeOf(asked: string | undefined, size: number): { start: number; end: number } | undefined {
  const [, from, to] = /^bytes=(\d*)-(\d*)$/.exec(asked ?? '') ?? []
  if (!from && !to) return undefined
  if (!from) return { start: Math.max(size - Number(to), 0), end: size - 1 }
  return { start: Number(from), end: to ? Math.min(Number(to), size - 1) : size - 1 }
}

const policy = "default-src 'none'; style-src 'unsafe-inline'; sandbox"

function headersOf({ file, isPublic, isForNow, readers, save }: Sent): Record<string, string> {
  const disposition = save || !isShown(file.type) ? 'attachment' : 'inline'
  // A client's photo that is removed from a landing page has to disappear from caches too.
  const isOfLanding = 'type' in file.meta && file.meta.type === 'landingPhoto'
  const lasting = isOfLanding ? 'max-age=3600' : 'max-age=31536000, immutable'
  const personal = {
    'Cache-Control': isForNow ? 'no-cache' : 'private, max-age=3600',
    'Vary': 'Cookie',
    'Cross-Origin-Resource-Policy': 'same-origin',
    // Tells the client's device not to store what a trainer sees in another tab (`public/worker.js`).
    ...(!readers.includes('client') && { 'X-Reader': 'trainer' }),
  }
  return {
    'Content-Type': servedType(file.type),
    'Content-Disposition': `${disposition}; filename*=UTF-8''${encodeName(file.name)}`,
    'Accept-Ranges': 'bytes',
    // An uploaded file must never run as a script, which could act in the name of the person who opens it.
    'X-Content-Type-Options': 'nosniff',
    // Not for PDFs: they never run as a page, and some browsers open none with a policy, which would apply to their
    // viewer.
    ...(file.type !== 'application/pdf' && { 'Content-Security-Policy': policy }),
    ...(isPublic ? { 'Cache-Control': isForNow ? 'no-cache' : `public, ${lasting}` } : personal),
  }
}

const encodeName = (name: string) =>
  encodeURIComponent(name).replace(/['()*]/g, (sign) => `%${sign.charCodeAt(0).toString(16).toUpperCase()}`)
