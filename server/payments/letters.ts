import { inEuros } from '@/both/numbers'
import { periodText } from '@/both/payments/periods'
import { planCents } from '@/both/payments/prices'
import { creditText } from '@/both/payments/texts'
import type { ClientSubscription } from '@/collections/clients'
import type { Order } from '@/collections/orders'
import type { SubscriptionPlan } from '@/collections/payments'
import { inWords } from '@/server/agenda/shared/zones'
import type { Brand } from '@/server/platform/mail/brand'
import { inTheChat, type Letter, letter, proper, unlinked } from '@/server/platform/mail/letter'

/** The mail to a guest who is offered a plan. */
export const offerLetter = (brand: Brand, name: string, plan: SubscriptionPlan, link: string): Letter =>
  letter(brand, {
    subject: `${brand.name} te propone un plan`,
    greeting: `¡Hola, ${proper(name)}!`,
    paragraphs: [
      `Te proponemos el plan «${plan.name}», por ${inEuros(plan.price)} ${periodText(plan.frecuency)}.`,
      plan.description,
    ],
    button: { label: 'Ver el plan', link },
    note: inTheChat,
  })

/** A mail to a client about what the studio has done with the client's paid plan. */
export type PlanLetter = (brand: Brand, name: string, plan: ClientSubscription, nextDay: string, link: string) => Letter

export const startLetter: PlanLetter = (brand, name, plan, nextDay, link) =>
  letter(brand, {
    subject: 'Tu plan ha comenzado',
    greeting: `¡Hola, ${proper(name)}!`,
    paragraphs: [
      `Ya puedes empezar con tu plan «${plan.plan_name}».`,
      `El periodo que has pagado llega hasta el ${nextDay}.`,
    ],
    button: { label: 'Empezar', link },
    note: inTheChat,
  })

export const changeLetter: PlanLetter = (brand, name, plan, nextDay) => {
  const price = inEuros(planCents(plan.plan_price ?? 0, plan.coupon) / 100)
  return letter(brand, {
    subject: 'Tu plan ha cambiado',
    greeting: `¡Hola, ${proper(name)}!`,
    paragraphs: [
      `Ahora tienes el plan «${plan.plan_name}», por ${price} ${periodText(plan.plan_frecuency ?? '1')}.`,
      `El periodo que has pagado llega hasta el ${nextDay}. ${plan.credit
        ? creditText(inEuros(plan.credit / 100))
        : 'Lo que no habías usado del plan anterior se descuenta.'}`,
    ],
    button: { label: 'Ver mi plan', link: encodeURI(`${brand.address}/gestionar-suscripción`) },
    note: '¿No lo esperabas? Habla con tu entrenador.',
  })
}

export const renewalLetter: PlanLetter = (brand, name, plan, nextDay) =>
  letter(brand, {
    subject: 'Tu plan vuelve a renovarse',
    greeting: `¡Hola, ${proper(name)}!`,
    paragraphs: [
      `La renovación de tu plan «${plan.plan_name}» estaba cancelada, y hemos vuelto a activarla.`,
      `El próximo cobro es el ${nextDay}. Hasta entonces puedes cancelarla otra vez.`,
    ],
    button: { label: 'Ver mi plan', link: encodeURI(`${brand.address}/gestionar-suscripción`) },
    note: '¿No lo esperabas? Habla con tu entrenador.',
  })

/** Hours for which the payment service keeps a change of plan that the client has not confirmed yet. */
export const hoursToConfirm = 23
const endToConfirm = (zone: string) => inWords(zone, new Date(Date.now() + hoursToConfirm * 3_600_000).toISOString())

/** The mail to a client whose bank asks for a confirmation of the payment for another plan. */
export const confirmationLetter = (
  brand: Brand, name: string, plan: SubscriptionPlan, zone: string, link: string,
): Letter =>
  letter(brand, {
    subject: 'Confirma tu cambio de plan',
    greeting: `¡Hola, ${proper(name)}!`,
    paragraphs: [
      `Te hemos preparado el plan «${plan.name}», por ${inEuros(plan.price)} ${periodText(plan.frecuency)}.`,
      `Tu banco quiere que confirmes tú el pago. Puedes hacerlo hasta el ${endToConfirm(zone)}.`,
      'Hasta entonces sigues con tu plan de ahora.',
    ],
    button: { label: 'Confirmar el pago', link },
    note: inTheChat,
  })

/** The mail to a client whose card has not paid the new period, or to the owner, with the client's name as `debtor`. */
export const unpaidLetter = (brand: Brand, plan: ClientSubscription, link: string, debtor?: string): Letter =>
  letter(brand, {
    subject: 'Una cuota está sin pagar',
    greeting: '¡Hola!',
    paragraphs: [
      `La tarjeta ${debtor ? `de ${proper(debtor)} ` : ''}no ha pagado la nueva cuota del plan «${plan.plan_name}».`,
      debtor
        ? 'Puede pagarla desde su app, en «Más» y «Plan». Si no lo hace en unos días, el plan terminará.'
        : 'Puede que tu banco quiera que la confirmes tú. Aquí puedes hacerlo, o pagar con otra tarjeta.',
    ],
    button: { label: debtor ? 'Ver su plan' : 'Pagar la cuota', link },
    note: debtor ? undefined : inTheChat,
  })

/** The mail to an owner whose account the payment service has restricted. */
export const restrictedLetter = (brand: Brand, link: string): Letter =>
  letter(brand, {
    subject: 'Tu cuenta de pagos no puede cobrar',
    greeting: '¡Hola!',
    paragraphs: [
      'El servicio de pagos ha limitado tu cuenta, seguramente porque le falta algún dato tuyo.',
      'Hasta que esté resuelto, nadie puede pagarte con tarjeta.',
    ],
    button: { label: 'Ver qué falta', link },
  })

/**
 * The mail to an owner whose account has ended the platform's access while somebody was paying. If the owner's address
 * is not confirmed, the mail names neither buyer nor goods: the sum is enough to find the payment.
 */
export const lostOrderLetter = (
  brand: Brand, { payer, goods, cents }: Order, link: string, isUnconfirmed?: true,
): Letter => {
  const sum = inEuros(cents / 100)
  const payment = isUnconfirmed
    ? `alguien hacía un pago de ${sum}`
    : `${unlinked(payer?.name ?? '')} (${payer?.email}) pagaba «${goods.name}», por ${sum}`
  return letter(brand, {
    isFixed: isUnconfirmed,
    subject: 'Revisa un pago que quedó a medias',
    greeting: '¡Hola!',
    paragraphs: [
      `Tu cuenta de pagos se desconectó mientras ${payment}. No podemos saber si se le llegó a cobrar, y la compra `
      + 'no consta en la plataforma.',
      'Compruébalo en esa cuenta. Si se le cobró, devuélvele el importe o entrégale lo que compró; '
      + 'si hay una suscripción en marcha, cancélala allí.',
    ],
    button: { label: 'Ir a pagos', link },
  })
}
