import type { Guest } from '@/collections/guests'
import type { Brand } from './brand'
import type { Mail } from './mailer'

/** What Korvana writes to people, in the name of a trainer's brand. */

type Letter = Omit<Mail, 'to'>
type Named = Pick<Guest, 'name' | 'surname'>

export function invitationLetter(brand: Brand, guest: Pick<Guest, 'name' | 'type'>, link: string): Letter {
  const isClient = guest.type === 'client'
  return letter(brand, {
    subject: isClient ? `${brand.name} te invita a entrenar` : `${brand.name} te invita a su equipo`,
    greeting: `¡Hola, ${proper(guest.name)}!`,
    paragraphs: [
      isClient
        ? `${brand.name} te espera para empezar a entrenar. Completa tu registro y tendrás tus entrenamientos, tu nutrición y el chat con tu entrenador en un mismo sitio.`
        : `${brand.name} quiere que formes parte de su equipo de entrenadores. Elige una contraseña y tu cuenta estará lista.`,
    ],
    button: { label: isClient ? 'Completar mi registro' : 'Unirme al equipo', link },
    note: 'Si no esperabas esta invitación, puedes ignorar este email.',
  })
}

/** To the collaborator who has just joined. */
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

/** To the trainer who invited him. */
export function joinedLetter(brand: Brand, joined: Named, link: string): Letter {
  const name = proper(`${joined.name} ${joined.surname}`)
  return letter(brand, {
    subject: `${name} ya está en tu equipo`,
    greeting: '¡Tu equipo crece!',
    paragraphs: [`${name} ha aceptado tu invitación. Ya puedes asignarle clientes.`],
    button: { label: 'Ver mi equipo', link },
  })
}

/** To the client who has just signed up. */
export const newClientLetter = (brand: Brand, client: Named, link: string): Letter =>
  letter(brand, {
    subject: `Te damos la bienvenida a ${brand.name}`,
    greeting: `¡Te damos la bienvenida, ${proper(client.name)}!`,
    paragraphs: ['Tu cuenta está lista.', 'Entra con tu email y la contraseña que has elegido, desde el móvil o desde el ordenador.'],
    button: { label: 'Empezar', link },
  })

/** To a trainer who is to look after these clients from now on. */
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

/** To a client whose trainer has redeemed a session of his voucher. */
export const receiptLetter = (brand: Brand, name: string, paragraphs: string[], link: string): Letter =>
  letter(brand, {
    subject: 'Has canjeado una sesión de tu bono',
    greeting: `¡Hola, ${proper(name)}!`,
    paragraphs: paragraphs.filter(Boolean),
    button: { label: 'Ver mis bonos', link },
  })

export const resetLetter = (brand: Brand, link: string, hours: number): Letter =>
  letter(brand, {
    subject: 'Restablece tu contraseña',
    greeting: '¿Has olvidado tu contraseña?',
    paragraphs: ['No pasa nada: con este enlace eliges una nueva.'],
    button: { label: 'Elegir contraseña', link },
    note: `El enlace sirve una sola vez durante ${hours} horas. Si no lo has pedido tú, no tienes que hacer nada.`,
  })

interface Content {
  subject: string
  greeting: string
  paragraphs: string[]
  button: { label: string; link: string }
  note?: string
}

function letter(brand: Brand, { subject, greeting, paragraphs, button, note = '' }: Content): Letter {
  const text = [greeting, ...paragraphs, `${button.label}:\n${button.link}`, note, brand.name].filter(Boolean).join('\n\n')
  return { subject, text, html: frame(brand, { subject, greeting, paragraphs, button, note }) }
}

/** Mail programs know tables and styles on the elements themselves, little else. */
const frame = (brand: Brand, { subject, greeting, paragraphs, button, note }: Content) => html`<!doctype html>
<html lang="es">
<head>
<meta charset="utf-8">
<meta name="viewport" content="width=device-width">
<meta name="color-scheme" content="light">
<title>${subject}</title>
</head>
<body style="margin:0;background:#f4f5f7">
<table role="presentation" width="100%" cellpadding="0" cellspacing="0" style="background:#f4f5f7"><tr><td align="center" style="padding:32px 16px">
<table role="presentation" width="100%" cellpadding="0" cellspacing="0" style="max-width:520px;background:#ffffff;border-radius:16px;font:16px/1.5 system-ui,-apple-system,'Segoe UI',Roboto,Arial,sans-serif;color:#171c21"><tr><td style="padding:32px">
<img src="${brand.logo}" alt="${brand.name}" height="40" style="display:block;height:40px;max-width:200px;font-size:20px;font-weight:700">
<h1 style="margin:32px 0 12px;font-size:24px;line-height:1.25">${greeting}</h1>
${paragraphs.map((paragraph) => html`<p style="margin:0 0 12px">${paragraph}</p>`)}
<table role="presentation" cellpadding="0" cellspacing="0" style="margin-top:24px"><tr><td style="background:${brand.background};border-radius:12px">
<a href="${button.link}" style="display:inline-block;padding:14px 24px;color:${brand.text};font-weight:600;text-decoration:none">${button.label}</a>
</td></tr></table>
${note && html`<p style="margin:24px 0 0;color:#5b6572;font-size:14px">${note}</p>`}
</td></tr></table>
</td></tr></table>
</body>
</html>`.markup

class Markup {
  constructor(readonly markup: string) {}
}

/** Every value that is put in is text, unless it was made here itself. */
function html(parts: TemplateStringsArray, ...values: (string | Markup | Markup[] | undefined)[]): Markup {
  const markup = (value: string | Markup | Markup[] = '') =>
    typeof value === 'string'
      ? value.replace(/[&<>"']/g, (sign) => `&#${sign.charCodeAt(0)};`)
      : [value].flat().map((each) => each.markup).join('\n')
  return new Markup(parts.reduce((whole, part, index) => whole + markup(values[index - 1]) + part))
}

const particles = ['de', 'del', 'la', 'las', 'los', 'y']

/** Names are stored in capitals: MARÍA DE LA O is María de la O. */
const proper = (name: string) =>
  name.toLocaleLowerCase('es').replace(/\p{L}+/gu, (word, start: number) =>
    start > 0 && particles.includes(word) ? word : word.charAt(0).toLocaleUpperCase('es') + word.slice(1),
  )
