import { once } from 'node:events'
import { createServer, type ServerResponse } from 'node:http'
import { json } from 'node:stream/consumers'
import { afterAll } from 'vitest'

interface Request {
  at: number
  line: string
  key: string
  body: unknown
}

/** Starts a stand-in for the e-mail-marketing service. It accepts every contact, unless a test replaces `answer`. */
export async function marketingStandIn() {
  const requests: Request[] = []
  const accept = (response: ServerResponse, _request?: Request): unknown => response.writeHead(201).end('{}')
  const server = createServer((incoming, response) => {
    const { method, url, headers } = incoming
    const at = performance.now()
    void json(incoming).then((body) => {
      const request = { at, line: `${method} ${url}`, key: String(headers['api-token']), body }
      requests.push(request)
      standIn.answer(response, request)
      // Not JSON: a page of another test, whose server had this port before, still tries to connect.
    }, () => response.writeHead(404).end())
  })
  await once(server.listen(0, '127.0.0.1'), 'listening')
  afterAll(() => {
    server.closeAllConnections()
    server.close()
  })

  const place = server.address()
  const address = `http://127.0.0.1:${typeof place === 'object' && place?.port}`
  const standIn = { address, environment: { ACTIVECAMPAIGN_HOSTS: address }, requests, accept, answer: accept }
  return standIn
}
