import type { Page } from 'playwright-core'
import { expect, it } from 'vitest'
import type { Role } from '@/collections/people'
import { paths, type RouteName } from '@/imports/startup/client/routes'
import {
  clientFile,
  clientTabs,
  type Entry,
  library,
  type PhoneMenu,
  phoneMenus,
  trainerAccount,
  trainerSections,
  trainerTabs,
} from '@/imports/templates/common/menus'
import { emailOf, trainerEmails } from '@/server/demo/people'
import { testPage } from '../../server/support'
import { demo, openPage, password } from '../support'

/** Tests everybody's menus against their own tables and the table of routes: each entry has to lead to its screen. */

const phone = 390
const desk = 1280

interface Menu {
  list: string
  entries: Entry[]
  /** A screen that shows the menu. */
  at: RouteName
  /** The element that opens the menu, if it is not always visible. */
  behind?: string
}

const phoneSection = ({ entries = [] }: PhoneMenu, at: RouteName): Menu =>
  ({ list: '#topNavMobileMenu', entries, at, behind: '.topNavMobile-title' })
const phoneSections = [
  phoneSection(phoneMenus.client, 'clientInformation'),
  phoneSection(phoneMenus.library, 'libraryExercises'),
  phoneSection(phoneMenus.payments, 'paymentsPlans'),
  phoneSection(phoneMenus.personalArea, 'editProfileProfessional'),
]
const trainersMenus: Record<number, Menu[]> = {
  [phone]: [{ list: '#footerMobileId', entries: trainerTabs, at: 'dashboardProfessional' }, ...phoneSections],
  [desk]: [
    { list: '.headerNavbar', entries: trainerSections, at: 'dashboardProfessional' },
    {
      list: '.topnavbar .row-menu',
      entries: trainerAccount,
      at: 'dashboardProfessional',
      behind: '.topnavbar-account',
    },
    { list: '.sidebar-nav', entries: library, at: 'libraryExercises' },
    { list: '.sidebar-nav', entries: clientFile, at: 'clientPlanification' },
  ],
}
const clientsTabs = clientTabs.filter(({ footer }) => footer !== 'sessions')
const clientsMenus: Record<number, Menu[]> = {
  [phone]: [{ list: '#footerMobileId', entries: clientsTabs, at: 'dashboardClient' }],
  // On a computer the tabs are beside every screen, including one that fills a phone.
  [desk]: [{ list: '#footerMobileId', entries: clientsTabs, at: 'editProfile' }],
}

async function signIn(page: Page, email: string): Promise<void> {
  await page.locator('form input').first().fill(email)
  await page.locator('input[type=password]').fill(password)
  await page.locator('#at-btn').click()
  await page.waitForURL((url) => !url.pathname.startsWith('/login'))
}

/** Returns the id of the client whose file both trainers open. */
async function clientOfBoth(): Promise<string> {
  const page = testPage({ address: demo })
  const { accountId } = await page.signIn(emailOf({ name: 'Javier' }), password)
  await page.subscribe('clientProfileByUserIdBasic', accountId)
  page.close()
  return page.cache.collection('clients').findOne()!._id
}

const pathOf = (route: RouteName, clientId: string) => paths[route]!.replace(':clientId', clientId)

/** Follows all links of the menu, and returns their addresses. */
async function walk(page: Page, { list, at, behind }: Menu, role: Role, clientId: string): Promise<string[]> {
  const links = page.locator(`${list} a`)
  const places: string[] = []

  /** Some menus have no entries before they are opened. */
  async function open(): Promise<void> {
    if (behind && !await links.first().isVisible()) await page.locator(behind).click()
    await links.first().waitFor()
  }

  await page.goto(pathOf(at, clientId))
  await open()
  for (let index = 0, { length } = await links.all(); index < length; index++) {
    await open()
    const way = (await links.nth(index).getAttribute('href'))!
    await links.nth(index).click()
    places.push(way)

    // The payment account belongs to the owner, so a collaborator is redirected to the home page.
    if (role === 'collaborator' && way === paths.paymentsHome) {
      await page.waitForURL(paths.dashboardProfessional!)
      await page.goto(pathOf(at, clientId))
      continue
    }
    await page.waitForURL((url) => decodeURI(url.pathname) === way)

    // The new screen has either the same menu, or the header of another section.
    const fillsPhone = way === paths.Chat && page.viewportSize()?.width === phone
    if (!fillsPhone && (await page.locator(behind ?? list).count())) {
      await open()
      expect(await page.locator(`${list} [aria-current]`).getAttribute('href')).toBe(way)
      // Inside a section, the bar above still marks that section.
      if (list === '.sidebar-nav') expect(await page.locator('.headerNavbar [aria-current]').count()).toBe(1)
    } else {
      await page.locator('header:visible').first().waitFor()
      // A client with one partner comes directly to the conversation, and Back would lead to the list.
      if (role === 'client' && fillsPhone) await page.goto(pathOf(at, clientId))
      else await page.goBack()
    }
  }
  return places
}

const people: [name: string, role: Role, email: string, login: string][] = [
  ['Laura', 'professional', trainerEmails.laura, '/login'],
  ['Diego', 'collaborator', trainerEmails.diego, '/login'],
  ['Marta', 'client', emailOf({ name: 'Marta' }), '/login-clientes'],
]
const journeys = people.flatMap(([name, role, ...login]) =>
  [phone, desk].map((width) => [name, role, width, ...login] as const))

it.each(journeys)('%s, %s, can open every entry of all menus at %i px', async (_name, role, width, email, login) => {
  const page = await openPage({ width, path: login })
  await signIn(page, email)
  const clientId = await clientOfBoth()
  for (const menu of (role === 'client' ? clientsMenus : trainersMenus)[width]!) {
    const offered = menu.entries.filter(({ only }) => !only || only === role)
    expect(await walk(page, menu, role, clientId)).toEqual(offered.map(({ route }) => pathOf(route, clientId)))
  }
})
