import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as pause } from 'node:timers/promises'
import { inject, onTestFinished } from 'vitest'
import { startCompanion } from '../../companion'
import { freePort } from '../../freePort'
import type { Screen } from './screen'

/** Controls Safari's engine (WebKitGTK, from Debian) by W3C WebDriver. */

/** Milliseconds, enough for a busy machine. Most conditions hold at once. */
export const patience = 60_000

/** A style for the browser's bar, whose buttons would otherwise keep the window wider than a phone. */
const slim = '* { border-width: 0; font-size: 1px; margin: 0; min-width: 0; padding: 0; }'

/** Starts the driver, and a virtual display for the browser. */
async function startDriver() {
  const settings = mkdtempSync(join(tmpdir(), 'webkit-'))
  mkdirSync(join(settings, 'gtk-3.0'))
  writeFileSync(join(settings, 'gtk-3.0', 'gtk.css'), slim)
  const display = startCompanion(['Xvfb', '-displayfd', '1', '-screen', '0', '1400x1000x24', '-nolisten', 'tcp'])
  const [, number] = await display.printed(/(\d+)\n/)
  const port = await freePort()
  const driver = startCompanion([inject('engine'), `--port=${port}`], {
    env: { DISPLAY: `:${number}`, TZ: 'Europe/Madrid', LANG: 'es_ES.UTF-8', XDG_CONFIG_HOME: settings },
  })
  const address = `http://127.0.0.1:${port}`
  while (!await fetch(`${address}/status`).then(({ ok }) => ok, () => false)) await pause(50)
  return {
    address,
    async end() {
      await driver.end()
      await display.end()
      rmSync(settings, { recursive: true, force: true })
    },
  }
}

export async function openWebKit(address: string, width: number): Promise<Screen> {
  const screen = await startWebKit(address, width)
  onTestFinished(screen.end)
  return screen
}

export interface LastingScreen extends Screen {
  end(): Promise<void>
}

export async function startWebKit(address: string, width: number): Promise<LastingScreen> {
  const driver = await startDriver()

  async function ask<Answer = unknown>(method: string, path: string, body?: object): Promise<Answer> {
    const answer = await fetch(`${driver.address}/session${path}`, { method, body: body && JSON.stringify(body) })
    const { value } = await answer.json() as { value: Answer & { error?: string; message?: string } }
    if (!answer.ok) throw new Error(`${value.error}: ${value.message}`)
    return value
  }

  const { sessionId } = await ask<{ sessionId: string }>('POST', '', { capabilities: {} })
  const tell = <Answer>(path: string, body?: object) =>
    ask<Answer>(body ? 'POST' : 'GET', `/${sessionId}/${path}`, body)
  await tell('window/rect', { x: 0, y: 0, width, height: 900 })

  /** Calls `act` with the first visible element. Retries, since elements come, go and move while a page is rendered. */
  async function withSeen(xpath: string, act: (element: string, found: object) => Promise<unknown>): Promise<void> {
    let reason: unknown = 'It is not seen.'
    for (const start = Date.now(); Date.now() - start < patience; await pause(50)) {
      try {
        for (const found of await tell<object[]>('elements', { using: 'xpath', value: xpath })) {
          const element = `element/${Object.values(found)[0]}`
          if (await tell(`${element}/displayed`)) return void await act(element, found)
        }
      } catch (error) {
        reason = error
      }
    }
    throw new Error(`${xpath}: ${reason}`)
  }

  /**
   * Clicks an element once it has stopped moving. A driver is quicker than a finger, and would miss an element that is
   * still sliding or scrolling to its place.
   */
  async function clickAtRest(element: string, found: object): Promise<void> {
    // Without animations that follow the scrolling, since they never end.
    const script = `arguments[0].scrollIntoView({ block: 'center', behavior: 'instant' })
      return document.getAnimations().some(({ playState, timeline, effect }) =>
      playState === 'running' && timeline === document.timeline && effect.target.contains(arguments[0]))`
    while (await tell('execute/sync', { script, args: [found] })) await pause(50)
    await tell(`${element}/click`, {})
  }

  return {
    open: (path) => tell('url', { url: address + path }),
    click: (xpath) => withSeen(xpath, clickAtRest),
    waitFor: (xpath) => withSeen(xpath, async () => {}),
    type: (text) => {
      const keys = [...text].flatMap((value) => ['keyDown', 'keyUp'].map((type) => ({ type, value })))
      return tell('actions', { actions: [{ type: 'key', id: 'keyboard', actions: keys }] })
    },
    run: (script) => tell('execute/sync', { script, args: [] }),
    async end() {
      await ask('DELETE', `/${sessionId}`)
      await driver.end()
    },
  }
}
