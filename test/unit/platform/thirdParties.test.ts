import { expect, it } from 'vitest'
import { servicesOn } from '@/both/thirdParties'
import { publicPart, readSettings } from '@/server/platform/settings'

const nothingSet = publicPart(readSettings({}))
const cards = { STRIPE_KEY: 'pk_test_1', STRIPE_SECRET_KEY: 'sk_test_1', STRIPE_WEBHOOK_SECRET: 'whsec_1' }
const everythingSet = publicPart(
  readSettings({ ...cards, INTERCOM: 'abc', FACEBOOK_PIXEL: '1', GOOGLE_ANALYTICS: 'G-1' }),
)
const sales = ['trainersPixel', 'trainersAds']

it.each([
  { path: '/login', usual: [], most: ['supportChat'] },
  { path: '/restablecer-contrase%C3%B1a/abc', usual: [], most: [] },
  { path: '/confirmar-email/abc', usual: [], most: [] },
  { path: '/invitacion-equipo/abc', usual: [], most: [] },
  { path: '/clientes/x/planificacion', usual: [], most: ['supportChat'] },
  { path: '/acceso-usuarios-plataforma', usual: [], most: ['operatorsPixel', 'operatorsTags', 'supportChat'] },
  { path: '/estudio/landing', usual: sales, most: [...sales, 'supportChat'] },
  { path: '/Estudio/Landing/', usual: sales, most: [...sales, 'supportChat'] },
  { path: '/Invitacion-Equipo/abc/', usual: [], most: [] },
  { path: '/Checkout-Form/Estudio', usual: sales, most: [...sales, 'cardPayment'] },
  { path: '/checkout-form/estudio/', usual: sales, most: [...sales, 'cardPayment'] },
  { path: '/checkout-pay-addon/estudio', usual: sales, most: [...sales, 'cardPayment'] },
])('$path loads nothing from other services than $most', ({ path, usual, most }) => {
  expect(servicesOn(path, nothingSet)).toEqual(usual)
  expect(servicesOn(path, everythingSet)).toEqual(most)
})
