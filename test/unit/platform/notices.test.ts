import { expect, it } from 'vitest'
import { noticeRoutes } from '@/both/platform/notices'
import { routeTable } from '@/imports/startup/client/routes'

it('A push notification opens a screen that clients may enter and that needs no id', () => {
  const routes = Object.entries({ ...routeTable.loggedIn, ...routeTable.clients })
  const reachable = new Set(routes.filter(([, [path]]) => !path.includes(':')).map(([name]) => name))
  expect(noticeRoutes.filter((name) => !reachable.has(name))).toEqual([])
})
