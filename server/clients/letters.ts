import type { ClientPersonalData } from '@/collections/clients'
import type { Lead } from '@/collections/guests'
import type { Brand } from '@/server/platform/mail/brand'
import { inTheChat, type Letter, letter, proper } from '@/server/platform/mail/letter'

/** Mails about a team's clients. */

type Named = Pick<ClientPersonalData, 'name' | 'surname'>

/** The mail to a client who has just signed up. */
export const newClientLetter = (brand: Brand, client: Named, link: string): Letter =>
  letter(brand, {
    subject: `Te damos la bienvenida a ${brand.name}`,
    greeting: `¡Te damos la bienvenida, ${proper(client.name)}!`,
    paragraphs: [
      'Tu cuenta está lista.',
      'Entra con tu email y la contraseña que has elegido, desde el móvil o desde el ordenador.',
    ],
    button: { label: 'Empezar', link },
    note: inTheChat,
  })

/** The mail to a trainer to whom clients were assigned. */
export function assignedLetter(brand: Brand, trainer: string, clients: Named[], link: string): Letter {
  const isOne = clients.length === 1
  return letter(brand, {
    subject: isOne ? 'Tienes un cliente nuevo' : `Tienes ${clients.length} clientes nuevos`,
    greeting: `¡Hola, ${proper(trainer)}!`,
    paragraphs: [
      isOne ? `${brand.name} te ha asignado un cliente:` : `${brand.name} te ha asignado estos clientes:`,
      clients.map(({ name, surname }) => proper(`${name} ${surname}`)).join(', '),
    ],
    button: { label: isOne ? 'Ver el cliente' : 'Ver los clientes', link },
  })
}

/** The mail to a collaborator by whose shared link a client has signed up. */
export const sharedLinkLetter = (brand: Brand, trainer: string, client: Named, link: string): Letter =>
  letter(brand, {
    subject: 'Tienes un cliente nuevo',
    greeting: `¡Hola, ${proper(trainer)}!`,
    paragraphs: [`${proper(`${client.name} ${client.surname}`)} se ha registrado con el link que compartiste.`],
    button: { label: 'Ver el cliente', link },
  })

/** The mail to an owner who had no place for these people. The page has promised them that the owner will write. */
export function leadLetter(brand: Brand, leads: Omit<Lead, '_id'>[], link: string): Letter {
  const wishes = leads.map(({ name, surname, email, plan }) => {
    const person = proper(`${name} ${surname}`).trim()
    const wish = plan ? `apuntarse a tu plan «${plan.name}»` : 'entrenar contigo'
    return `${person ? `${person} (${email})` : email} quería ${wish}`
  })
  const isOne = leads.length === 1
  const news = isOne
    ? [`${wishes[0]}, pero no te quedaban plazas libres.`]
    : ['No te quedaban plazas libres para estas personas:', ...wishes]
  const told = isOne ? 'Le hemos dicho que le' : 'Les hemos dicho que les'
  return letter(brand, {
    subject: isOne ? 'Alguien espera una plaza contigo' : `${leads.length} personas esperan una plaza contigo`,
    greeting: '¡Hola!',
    paragraphs: [...news, `${told} avisarás en cuanto vuelvas a tener plazas abiertas.`],
    button: { label: 'Ver mis clientes', link },
  })
}

/** The mail to a client whose trainer has redeemed a session of a voucher. */
export const receiptLetter = (brand: Brand, name: string, paragraphs: string[], link: string): Letter =>
  letter(brand, {
    subject: 'Se ha canjeado una sesión de tu bono',
    greeting: `¡Hola, ${proper(name)}!`,
    paragraphs,
    button: { label: 'Ver mis bonos', link },
    note: inTheChat,
  })

/** The mail to a deleted client. It contains no text that people have written, apart from the studio's name. */
export const farewellLetter = (brand: Brand, support: string): Letter =>
  letter(brand, {
    isFixed: true,
    subject: 'Tu cuenta se ha eliminado',
    greeting: 'Gracias por entrenar con nosotros',
    paragraphs: [
      `Tu cuenta con ${brand.name} se ha eliminado, y con ella tu plan, tus datos, tus fotos y tus mensajes.`,
      'Ya no podrás entrar, y aquí no llegarán más correos.',
    ],
    button: { label: 'Escribir a ayuda', link: `mailto:${support}` },
    note: '¿No lo esperabas? Pregunta a tu entrenador, o escríbenos.',
  })
