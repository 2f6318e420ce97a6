import type { Guest } from '@/collections/guests'
import type { Brand } from '@/server/platform/mail/brand'
import { type Letter, letter, proper } from '@/server/platform/mail/letter'

/** The mails about invitations, addresses and passwords. */

type Named = Pick<Guest, 'name' | 'surname'>

/** The mail to an invited person, from the business `studio`. `brand` is the look of the mail, maybe Korvana's. */
export function invitationLetter(
  brand: Brand, studio: string, { type, name }: Pick<Guest, 'type'> & Partial<Named>, link: string,
): Letter {
  const isClient = type === 'client'
  return letter(brand, {
    isFixed: true,
    subject: isClient ? `${studio} te invita a entrenar` : `${studio} te invita a su equipo`,
    greeting: name ? `¡Hola, ${proper(name)}!` : '¡Hola!',
    paragraphs: [
      isClient
        ? `${studio} te espera para empezar a entrenar. Completa tu registro y tendrás `
        + 'tus entrenamientos, tu nutrición y el chat con tu entrenador en un mismo sitio.'
        : `${studio} quiere que formes parte de su equipo de entrenadores. `
          + 'Elige una contraseña y tu cuenta estará lista.',
    ],
    button: { label: isClient ? 'Completar mi registro' : 'Unirme al equipo', link },
    note: 'Si no esperabas esta invitación, puedes ignorar este email.',
  })
}

/** The mail to the collaborator who has just joined. */
export const welcomeLetter = (brand: Brand, joined: Named, link: string): Letter =>
  letter(brand, {
    subject: `Te damos la bienvenida a ${brand.name}`,
    greeting: `¡Te damos la bienvenida, ${proper(joined.name)}!`,
    paragraphs: [
      `Tu cuenta está lista y ya formas parte del equipo de ${brand.name}.`,
      'Entra con tu email y la contraseña que has elegido, desde el ordenador o desde el móvil.',
    ],
    button: { label: 'Entrar', link },
  })

/** The mail to the trainer who has invited this collaborator. */
export function joinedLetter(brand: Brand, joined: Named, link: string): Letter {
  const name = proper(`${joined.name} ${joined.surname}`)
  return letter(brand, {
    subject: `${name} ya está en tu equipo`,
    greeting: '¡Tu equipo crece!',
    paragraphs: [`${name} ha aceptado tu invitación. Ya puedes asignarle clientes.`],
    button: { label: 'Ver mi equipo', link },
  })
}

/** The mail to confirm an address. A stranger may have signed up with it, so the mail has no words of other people. */
export const confirmationLetter = (brand: Brand, link: string): Letter =>
  letter(brand, {
    isFixed: true,
    subject: 'Confirma tu email',
    greeting: 'Confirma que este email es tuyo',
    paragraphs: [
      'Con este email se ha abierto una cuenta en Korvana, la plataforma con la que trabajan los entrenadores. '
      + 'Si acabas de registrarte o de apuntarte a entrenar, es la tuya.',
      'Confirma tu email para recibir los avisos de tu cuenta y recuperar tu contraseña si algún día la olvidas.',
    ],
    button: { label: 'Confirmar mi email', link },
    note: '¿No has sido tú? Abre el mismo enlace y elige «No he sido yo»: la cuenta perderá tu email.',
  })

/** The mail to the former address of an account that has got a new one. */
export const formerAddressLetter = (brand: Brand, support: string): Letter =>
  letter(brand, {
    isFixed: true,
    subject: 'Tu cuenta tiene otro email',
    greeting: 'Has cambiado el email de tu cuenta',
    paragraphs: ['A partir de ahora entras con el email nuevo, y aquí no llegarán más correos.'],
    button: { label: 'No he sido yo', link: `mailto:${support}` },
    note: 'Si lo has cambiado tú, no tienes que hacer nada.',
  })

export const resetLetter = (brand: Brand, link: string, hours: number): Letter =>
  letter(brand, {
    isFixed: true,
    subject: 'Restablece tu contraseña',
    greeting: '¿Has olvidado tu contraseña?',
    paragraphs: ['No pasa nada: con este enlace eliges una nueva.'],
    button: { label: 'Elegir contraseña', link },
    note: `El enlace sirve una sola vez durante ${hours} horas. Si no lo has pedido tú, no tienes que hacer nada.`,
  })
