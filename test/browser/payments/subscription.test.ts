import { expect, it } from 'vitest'
import { now } from '@/collections/types'
import { seconds } from '@/server/demo/payments/standIn/books'
import { openShop } from '../../server/payments/shop'
import { testCards, testStripe } from '../../server/payments/stripe'
import { unique } from '../../server/support'
import { listen, press, seeSuccess, withFailingLine } from '../gestures'
import { browserTeam, lineFaults } from '../support'
import { flawsOf } from '../walk/flaws'
import { applyCode, payWith, typeCard } from './cardPage'

const stripe = await testStripe('discreet')
const { db, server, open, owner, collaborator, client, newOwner, newClient } = await browserTeam({}, stripe.environment)

it('Archiving a client whose plan is renewed asks first, and ends the renewal', async () => {
  const shop = await openShop(stripe, server, await newOwner('Vera'))
  const paying = await newClient('Marta', [shop.owner], {}, shop.owner)
  await shop.buy(paying, 'plan')
  const plan = async () => (await db.clients.get(paying.id))!.subscriptionData

  // Shown on every screen by the day in the user's own time zone: 5 March.
  const current_period_end = '2031-03-04T23:30:00.000Z'
  shop.desk().all('subscription')[0]!.items.data[0].current_period_end = seconds(current_period_end)
  await db.clients.update(paying.id, ({ subscriptionData }) =>
    Object.assign(subscriptionData, { current_period_end, credit: 1050 }))

  const invited = { email: paying.email, name: 'Marta', surname: 'Gil', type: 'client', createdAt: now() } as const
  await db.guests.insert({ ...invited, professionalId: shop.owner.id, enrolledAt: now() })

  const page = await open(shop.owner, '/clientes', { width: 1280, expected: /no responde/ })
  const archive = async () => {
    await page.getByRole('button', { name: /^Acciones: Marta/ }).click()
    await page.getByRole('menuitem', { name: 'Archivar' }).click()
    await page.getByText('Su plan se renueva el 05 Marzo 2031').waitFor()
    await page.getByText('Tu cliente tiene 10.5 € a su favor').waitFor()
  }
  await archive()
  await press(page, 'No, atras')
  stripe.setFaults(() => ({ when: 'before', how: { status: 502, body: '{}' } }))
  await archive()
  await press(page, 'Sí, archivar')
  await page.getByText('no responde').waitFor()
  expect(await plan()).toMatchObject({ cancel_at_period_end: false })
  expect(await plan()).not.toHaveProperty('archived')

  stripe.setFaults()
  await press(page, 'Sí, archivar')
  await page.getByText('pasa a Archivados').waitFor()
  // Nobody is waiting under "Invitados", since Marta has accepted her invitation.
  await page.getByText('No tienes clientes activos', { exact: true }).waitFor()
  expect(await plan()).toMatchObject({ archived: true, cancel_at_period_end: true, canceledBy: 'Entrenador' })
  await page.getByRole('tab', { name: 'Archivados' }).click()
  await page.getByText('Finaliza 05 Mar').waitFor()
  await page.getByRole('link', { name: /^Marta/ }).click()
  await page.getByText('Este cliente está archivado').waitFor()
  await page.goto(`/clientes/${paying.id}/informacion`)
  await page.getByRole('tab', { name: 'Plan y productos' }).click()
  await page.getByText('se cancelará el 05 Marzo 2031').waitFor()
})

it('Screen readers are told that a blocked page, or a payment, takes its time', async () => {
  const shop = await openShop(stripe, server, await newOwner('Vera'))
  const subdomain = unique('vera')
  await db.professionals.update(shop.owner.id, ({ personalData }) => void (personalData.subdomain = subdomain))
  const paying = await newClient('Marta', [], {}, shop.owner)
  await shop.buy(paying, 'plan')
  await paying.call('stripeCancelSubscription', paying.id, shop.desk().all('subscription')[0]!.id)

  const shopPage = `/checkout-pay-addon/${subdomain}/?addon=${shop.product._id}`
  const [plan, card] = await Promise.all(['/gestionar-suscripción', shopPage]
    .map((path) => open(paying, path, { expected: lineFaults })))
  for (const [page, button, text] of [
    [plan!, 'No cancelar la suscripción', 'Un momento, por favor'],
    [card!, 'Suscribirse', 'Estamos procesando tu pago'],
  ] as const) {
    const heard = await listen(page)
    const deafen = await withFailingLine(page)
    if (page === card) await typeCard(page, testCards.pays)
    await page.getByRole('button', { name: button }).waitFor()
    deafen()
    await press(page, button)
    await expect.poll(async () => (await heard()).filter((each) => each === text)).toEqual([text])
  }
})

it('Trainer and client both see a plan being offered, bought, started, stopped, changed and ended', async () => {
  await db.professionals.update(owner.id, ({ personalData }) => void (personalData.subdomain = unique('laura')))
  const { charges } = await openShop(stripe, server, owner)
  await owner.call('addSubscriptionPlan', { name: 'Personal', description: 'En sala', price: 150, frecuency: '3' })
  await owner.call('addCouponToStripe', { id: 'VEINTE', amount_off: 2000, duration: 'once' })

  const trainer = await open(collaborator, `/clientes/${client.id}/informacion`, { width: 1280 })
  await trainer.getByRole('tab', { name: 'Plan y productos' }).click()
  for (const plan of ['Personal -- 150€ cada 3 meses', 'Online -- 49.9€ al mes']) {
    await trainer.getByLabel('Plan de pago').selectOption(plan)
    await press(trainer, 'Enviar plan de pago')
    await seeSuccess(trainer, 'Plan de pago enviado con éxito')
  }
  const phone = await open(client, '/planes-cliente', { expected: /ya ha terminado/ })
  await phone.getByText('150€ cada 3 meses').waitFor()
  await trainer.getByRole('button', { name: 'Quitar Personal' }).click()
  await phone.getByText('150€ cada 3 meses').waitFor({ state: 'hidden' })

  await phone.getByRole('link', { name: 'Quiero este plan' }).click()
  await applyCode(phone, 'veinte')
  await phone.getByText('29.90€ al mes la primera cuota').waitFor()
  // The plan that she is just buying must not count as one that prevents the purchase.
  await phone.evaluate(() => new MutationObserver(() => {
    if (document.body.textContent.includes('No es posible pagar')) sessionStorage.setItem('refused', 'yes')
  }).observe(document.body, { childList: true, subtree: true }))
  await payWith(phone, testCards.pays)
  await phone.getByRole('link', { name: 'Plan: Online' }).click()
  expect(await phone.evaluate(() => sessionStorage.getItem('refused'))).toBeNull()
  await phone.getByText('20€ una vez').waitFor()
  expect(await phone.getByRole('button', { name: /Iniciar servicio|Cambiar planes/ }).count()).toBe(0)

  await press(trainer, 'Iniciar servicio')
  await trainer.getByText(/no se le cobrará hasta el \d/).waitFor()
  await press(trainer, 'Si, iniciar')
  await press(trainer, 'OK')
  await phone.getByText('Fecha de inicio del plan').waitFor()
  expect(charges()).toEqual([2990])

  await press(phone, 'Cancelar al final del periodo actual')
  await press(phone, 'Si, cancelar renovación')
  await trainer.getByText('Renovación cancelada por: Cliente').waitFor()
  await press(trainer, 'No cancelar la suscripción')
  await press(trainer, 'OK')

  // The trainer has paused and cancelled the plan at the payment service itself.
  await db.clients.update(client.id, ({ subscriptionData }) =>
    Object.assign(subscriptionData, { isPaused: true, cancel_at: '2031-03-04T23:30:00.000Z', credit: 1050 }))
  for (const page of [trainer, phone]) {
    await page.getByText('Cobro en pausa').waitFor()
    await page.getByText('10.5 €').waitFor()
    await page.getByText('El plan se cancelará el 05 Marzo 2031').waitFor()
  }

  await press(trainer, 'Cambiar planes')
  await press(trainer, 'Cambiar plan')
  await trainer.getByText('Selecciona una opción').waitFor()
  expect(await flawsOf(trainer)).toEqual([])
  await press(trainer, 'Ya se lo he devuelto')
  await press(trainer, 'Sí, devuelto')
  await phone.getByText('10.5 €').waitFor({ state: 'hidden' })
  await trainer.getByLabel('Nuevo plan').selectOption('Personal -- 150€ cada 3 meses')
  await press(trainer, 'Cambiar plan')
  await press(trainer, 'Si, cambiar')
  await press(trainer, 'OK')
  await phone.getByText('150 € cada 3 meses').waitFor()

  // The payment service has given up on his card. Both are told how he can pay with another one.
  await db.clients.update(client.id, ({ subscriptionData }) => void (subscriptionData.status = 'issue'))
  await phone.getByText('pide a tu entrenador que vuelva a enviarte el plan').waitFor()
  await press(phone, 'OK')
  await press(phone, 'Cancelar al final del periodo actual')
  await press(trainer, 'Cambiar a plan de invitado')
  await press(trainer, 'Si, cambiar')
  await phone.getByText('Plan: Cliente invitado').waitFor()
  // The plan has ended, so there is nothing left to cancel.
  await press(phone, 'Si, cancelar renovación')
  await phone.getByText('Esta suscripción ya ha terminado').waitFor()
  await phone.getByRole('alertdialog').waitFor({ state: 'detached' })
  expect(await phone.getByText('Enviar plan de pago').count()).toBe(0)
})
