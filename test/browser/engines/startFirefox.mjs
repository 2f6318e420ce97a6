#!/usr/bin/env node
// Starts Firefox for playwright-core, and answers one command in its place, which Debian's Firefox does not know.
import { spawn } from 'node:child_process'
import { WebSocket, WebSocketServer } from 'ws'

const unknown = 'emulation.setMediaFeaturesOverride'

const firefox = spawn(process.env.FIREFOX, process.argv.slice(2), { stdio: ['ignore', 'inherit', 'pipe'] })
firefox.on('exit', (code) => process.exit(code ?? 1))
for (const signal of ['SIGTERM', 'SIGINT', 'SIGHUP']) process.on(signal, () => firefox.kill(signal))

let said = ''
firefox.stderr.on('data', function listen(data) {
  said += data
  const [, address] = /WebDriver BiDi listening on (ws:\S+)\n/.exec(said) ?? []
  if (!address) return
  firefox.stderr.off('data', listen).resume()
  const server = new WebSocketServer({ port: 0, host: '127.0.0.1' }, () =>
    console.error(`WebDriver BiDi listening on ws://127.0.0.1:${server.address().port}`))
  server.on('connection', (asking) => void handOn(asking, new WebSocket(`${address}/session`)))
})

function handOn(asking, answering) {
  const open = new Promise((resolve) => answering.once('open', resolve))
  asking.on('message', async (message) => {
    await open
    const { id, method } = JSON.parse(message)
    if (method === unknown) asking.send(JSON.stringify({ type: 'success', id, result: {} }))
    else answering.send(String(message))
  })
  answering.on('message', (message) => asking.send(String(message)))
  for (const [one, other] of [[asking, answering], [answering, asking]]) {
    one.on('error', () => other.close()).on('close', () => other.close())
  }
}
