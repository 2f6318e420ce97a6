import { firstLanding } from '@/both/landing/record'
import { Refusal } from '@/both/platform/caller'
import { isBusinessName, shortestBusinessName, subdomainOf } from '@/both/rules'
import { nothingMissed } from '@/collections/people'
import { now } from '@/collections/types'
import { text } from '@/server/platform/arguments'
import { Duplicate } from '@/server/platform/database/store'
import { type Context, method } from '@/server/platform/declare'
import { greetNewcomer } from './shared/confirmation'
import { addTrainer, newcomer } from './shared/newcomers'

const unavailable = () => new Refusal('El nombre de negocio introducido no está disponible')

async function checkFree({ db, settings }: Pick<Context, 'db' | 'settings'>, subdomain: string): Promise<void> {
  const isTaken = isReserved(subdomain, settings)
    || (await db.professionals.count({ 'personalData.subdomain': subdomain })) > 0
  if (isTaken) throw unavailable()
}

const reserved = new Set([
  // Hosts of the platform itself: a trainer's brand under one of them would show on everybody's pages.
  '', 'app', 'www', 'mail',
  // The first parts of paths that do not lead to a trainer's public page.
  'api', 'assets', 'files', 'grupos', 'img', 'receta',
])
/** Words. A name of only these is refused: no gym has one, and in mails it would pass for the platform's own. */
const official = [
  'admin', 'administracion', 'administrador', 'atencion', 'avisos', 'ayuda', 'cliente', 'clientes', 'cobros',
  'contacto', 'cuenta', 'equipode', 'facturacion', 'facturas', 'info', 'notificaciones', 'pagos', 'seguridad',
  'servicio', 'soporte', 'support', 'tecnico', 'al', 'de', 'la', 'tu',
]
const speaksForPlatform = new RegExp(`korvana|^(${official.join('|')})+$`)

function isReserved(subdomain: string, { ROOT_URL, SUBDOMAIN }: Context['settings']): boolean {
  const [host] = new URL(ROOT_URL).hostname.split('.')
  return reserved.has(subdomain) || speaksForPlatform.test(subdomain)
    || (subdomain === host && subdomain !== SUBDOMAIN)
}

export const signUpMethods = {
  /** Answers if the subdomain is free, and refuses otherwise. */
  checkSubdomain: method('anyone', [text(100)], checkFree),

  /** Makes the account that this page has just created the owner of a new business. */
  createProfessional: method('anyone', [text(100)], async (context, business) => {
    const account = await newcomer(context)
    if (!isBusinessName(business) || business.length < shortestBusinessName) throw unavailable()
    const subdomain = subdomainOf(business)
    await checkFree(context, subdomain)
    try {
      await addTrainer(context, account, 'professional', {
        userId: account._id,
        personalData: {
          business: business.toUpperCase(),
          email: account.email,
          subdomain,
          // Not a valid colour, so that the theme's is used until the trainer chooses one.
          colorBackground: '#00000',
          colorText: '#ffffff',
        },
        subscriptionData: { compliance: nothingMissed },
        landingInfo: firstLanding(business),
        notifications: { chat: false, task: true },
        consents: { terms: true, communications: true, updateDate: now() },
        createdAt: now(),
      })
    } catch (error) {
      throw error instanceof Duplicate ? unavailable() : error
    }
    if (account.isUnconfirmed) context.afterAnswer(() => greetNewcomer(context, account.email))
  }),
}
