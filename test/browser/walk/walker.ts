import type { Page } from 'playwright-core'
import { expect } from 'vitest'
import type { App } from 'vue'
import { decompressor } from '@/client/platform/connection/decompressor'
import type { Login } from '@/client/platform/connection/serverConnection'
import { besideApp, openPage } from '../support'
import { studio } from './visits'

declare global {
  interface Element {
    __vue_app__?: App
  }
}

export type Walker = Awaited<ReturnType<typeof openWalker>>

const often = { interval: 20 }

/** Opens a page of the demonstration for many tests, which goes from screen to screen without a reload. */
export async function openWalker(login: Login | undefined, width: number) {
  // An address that does not exist is visited too.
  const look = { width, path: besideApp, lasting: true, expected: /404.*no\/existe/ }
  const page = await openPage({ ...look, login, address: studio.address })
  const unanswered = followQuestions(page)

  async function go(path: string): Promise<void> {
    if (page.url().endsWith(besideApp)) await page.goto(path)
    else await page.evaluate(goTo, path)
  }

  const routeName = () => page.evaluate(() =>
    document.querySelector('[data-v-app]')?.__vue_app__?.config.globalProperties.$router.currentRoute.value.name)

  /** Waits until the server has answered all requests of the screen, including those that follow from an answer. */
  async function settle(): Promise<void> {
    do {
      await expect.poll(() => [...unanswered.values()], { ...often, message: 'unanswered' }).toEqual([])
      await page.evaluate(drawn)
    } while (unanswered.size)
  }

  async function arriveAt(name: string): Promise<void> {
    await expect.poll(routeName, { ...often, message: 'the route shown' }).toBe(name)
    await settle()
  }

  async function finishLoading(): Promise<void> {
    const loaders = page.locator('.loader-dots, .skeleton, .spinner-border').filter({ visible: true })
    await expect.poll(() => loaders.count(), { ...often, message: 'signs of loading' }).toBe(0)
  }

  return { page, go, routeName, arriveAt, finishLoading }
}

/** Runs in the page. Settles once its latest changes are rendered. */
export const drawn = () => new Promise((done) => requestAnimationFrame(() => requestAnimationFrame(done)))

/** Runs in the page. Not awaited, since a page with other third-party services is loaded as a new document. */
export function goTo(path: string): void {
  void document.querySelector('[data-v-app]')?.__vue_app__?.config.globalProperties.$router.push(path)
}

/** Returns the page's subscriptions, calls and requests for its own files that have no answer yet. */
function followQuestions(page: Page): Map<unknown, string> {
  const open = new Map<unknown, string>()
  type Message = [kind: string, id: number, name: string]

  page.on('websocket', (socket) => {
    // The connection of an earlier document is closed, so its requests get no answer.
    for (const key of open.keys()) if (typeof key === 'number') open.delete(key)
    socket.on('framesent', ({ payload }) => {
      const [kind, id, name] = JSON.parse(String(payload)) as Message
      if (kind === 'open' || kind === 'call') open.set(id, name)
      if (kind === 'close') open.delete(id)
    })
    const receive = decompressor((message) => {
      for (const [kind, id] of JSON.parse(message) as Message[]) {
        if (['ready', 'answer', 'refused'].includes(kind)) open.delete(id)
      }
    })
    socket.on('framereceived', ({ payload }) =>
      receive(typeof payload === 'string' ? payload : new Uint8Array(payload).buffer))
  })
  page.on('request', (request) => {
    const isCode = ['script', 'stylesheet', 'font'].includes(request.resourceType())
    if (isCode) open.set(request, request.url())
  })
  page.on('requestfinished', (request) => open.delete(request))
  page.on('requestfailed', (request) => open.delete(request))
  // The browser reports nothing more about the requests of an earlier document.
  page.on('request', (request) => request.isNavigationRequest() && request.frame() === page.mainFrame() && open.clear())
  return open
}
