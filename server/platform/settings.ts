import { resolve } from 'node:path'
import { z } from 'zod'
import { hasDiskSpace, isDiskFull } from './diskSpace'

const webAddress = z.url({ protocol: /^https?$/, error: 'una dirección http o https' })
const text = z.string()

/** True if a password contains an unescaped `/`, `?` or `#`: the host name would end there, and a path begin. */
const hasBrokenOff = (address: string) => /^\w+:\/\/[^/?#]*([/?].*@|.*#)/.test(address)
const serviceAddress = (beginning: RegExp, example: string) =>
  text.refine((address) => beginning.test(address) && URL.canParse(address) && !hasBrokenOff(address),
    `una dirección como ${example}. En la contraseña, # se escribe %23, / %2F, ? %3F, @ %40 y % %25`)

export function isTimeZone(timeZone: string): boolean {
  try {
    return !!new Intl.DateTimeFormat('es', { timeZone })
  } catch {
    return false
  }
}

/** The settings that pages may know. */
const publicSettings = {
  APP_VERSION: text.regex(/^\d+(\.\d+)*$/, 'números separados por puntos').default('1.0.0'),
  SUBDOMAIN: text.regex(/^[a-z0-9-]+$/, 'letras minúsculas, cifras y guiones').default('app'),
  WEB_DOMAIN: text.regex(/^[a-z0-9-]+(\.[a-z0-9-]+)+$/, 'un dominio, como korvana.example').default(''),
  // Refuses the secret key, which everybody would see here.
  STRIPE_KEY: text.regex(/^pk_(test|live)_\w+$/, 'la clave publicable, pk_…').default(''),
  STRIPE_CLIENT_ID: text.default(''),
  /** The address of a local program that replaces the payment service, for tests and the demonstration. */
  STRIPE_ADDRESS: text.regex(/^http:\/\/127\.0\.0\.1:\d+$/, 'una dirección http://127.0.0.1:puerto').default(''),
  LOGO_DEFAULT_ID: text.default(''),
  /** The id of the phone app at the push service. */
  PUSH_APP_ID: text.default(''),
  INTERCOM: text.regex(/^\w*$/, 'letras y cifras').default(''),
  STORE_ANDROID: webAddress.default(''),
  STORE_IOS: webAddress.default(''),
  TRAINER_TERMS_URL: webAddress.default('https://korvana.example/terminos-y-condiciones-entrenadores'),
  PRIVACY_URL: text.regex(/^(\/|https?:\/\/)/, 'una dirección http o https, o una ruta como /privacy-policy')
    .default('/privacy-policy'),
  SUPPORT_EMAIL: z.email('una dirección de email').default('ayuda@korvana.example'),
  /** The operator of the platform, as named in the legal texts. */
  OPERATOR_NAME: text.default('Empresa de Ejemplo, S.L.'),
  OPERATOR_TAX_ID: text.default('B00000000'),
  OPERATOR_ADDRESS: text.default('Calle del Ejemplo 1, 28000 Madrid, España'),
  OPERATOR_POSTAL_ADDRESS: text.default(''),
  OPERATOR_EMAIL: z.email('una dirección de email').default('privacidad@korvana.example'),
  OPERATOR_PHONE: text.default(''),
  SUPPORTER_LOGOS: text.default(''),
  WEBSITE_URL: webAddress.default(''),
  FACEBOOK_PIXEL: text.regex(/^\d*$/, 'solo cifras').default(''),
  GOOGLE_ANALYTICS: text.regex(/^[\w-]*$/, 'letras, cifras y guiones').default(''),
  GOOGLE_TAG_MANAGER: text.regex(/^[\w-]*$/, 'letras, cifras y guiones').default(''),
}

const serverSettings = {
  PORT: z.coerce.number('un número').int('un número entero')
    .min(0, 'de 0 a 65535').max(65535, 'de 0 a 65535').default(3000),
  HOST: text.default('127.0.0.1'),
  /** The number of our own proxies in front of the server. */
  TRUST_PROXY: z.coerce.number('un número').int('un número entero').min(0, '0 o más').default(0),
  /** Multiplies every rate limit. */
  LIMIT_FACTOR: z.coerce.number('un número').min(1, '1 o más').default(1),
  DATA_DIR: text.min(1, 'una carpeta').default('data'),
  DATABASE_URL: serviceAddress(/^postgres(ql)?:\/\//, 'postgres://usuario:contraseña@servidor/base').default(''),
  ROOT_URL: text
    .refine((address) => /^https?:\/\/[^\s/?#]+\/?$/.test(address) && URL.canParse(address),
      'una dirección sin ruta y, si lleva puerto, de 1 a 65535, como https://korvana.example')
    .default(''),
  /** The time zone for jobs, and for people whose own is unknown. */
  TIME_ZONE: text.refine(isTimeZone, 'una zona horaria, como Europe/Madrid').default('Europe/Madrid'),
  MAIL_URL: serviceAddress(/^smtps?:\/\//, 'smtps://usuario:contraseña@servidor:465').default(''),
  MAIL_FROM: text
    .regex(/^([^<>]*<[^\s<>@]+@[^\s<>@]+>|[^\s<>@]+@[^\s<>@]+)$/, 'un remitente, como Korvana <hola@korvana.example>')
    .default('Korvana <hola@korvana.example>'),
  PUSH_KEY: text.default(''),
  /** The payment service's secret key, the secret that signs its events, and the seconds until a request times out. */
  STRIPE_SECRET_KEY: text.regex(/^[sr]k_(test|live)_\w+$/, 'una clave secreta, sk_…').default(''),
  STRIPE_WEBHOOK_SECRET: text.regex(/^whsec_\S+$/, 'un secreto de firma, whsec_…').default(''),
  STRIPE_TIMEOUT: z.coerce.number('un número').positive('más de 0').default(15),
  /** The hosts of trainers' email marketing accounts, separated by spaces. `*` stands for the name of an account. */
  ACTIVECAMPAIGN_HOSTS: text
    .regex(/^((https:\/\/\*\.[a-z\d.-]+|http:\/\/127\.0\.0\.1:\d+)( |$))+$/, 'direcciones https://*.dominio')
    .default('https://*.api-us1.com https://*.activehosted.com'),
  SECRET_KEY: text.toLowerCase().regex(/^([0-9a-f]{64})?$/, '64 cifras hexadecimales').default(''),
}

const schema = z.object({ ...serverSettings, ...publicSettings })

export type Settings = z.infer<typeof schema>
export type PublicSettings = Pick<Settings, keyof typeof publicSettings>

/**
 * Settings that are needed together. Only some of them would show a shop that cannot sell, sell without a record of it,
 * or send no notices.
 */
const together: Record<string, (keyof Settings)[]> = {
  'los pagos con tarjeta': ['STRIPE_KEY', 'STRIPE_SECRET_KEY', 'STRIPE_WEBHOOK_SECRET'],
  'los avisos en el móvil': ['PUSH_APP_ID', 'PUSH_KEY'],
}

/**
 * Reads the settings from the environment, where an empty one counts as missing. Each wrong one is reported in a line
 * that says what is expected.
 */
export function readSettings(environment: Record<string, string | undefined>): Settings {
  const given = Object.entries(environment).filter(([, value]) => value)
  const meant = given.flatMap(([name]) => misspelled(name, environment) ?? [])
  if (meant.length) throw new SettingsError(meant.join('\n'))
  const { data, error } = schema.safeParse(Object.fromEntries(given))
  if (error) {
    const lines = error.issues.map(({ path, message }) => `${String(path[0])}: se espera ${message}`)
    throw new SettingsError([...new Set(lines)].join('\n'))
  }
  for (const [purpose, names] of Object.entries(together)) {
    const missing = names.filter((name) => !data[name])
    if (missing.length && missing.length < names.length) {
      throw new SettingsError(`${missing.join(', ')}: ${purpose} necesitan ${names.join(', ')}`)
    }
  }
  return { ...data, DATA_DIR: resolve(data.DATA_DIR), ROOT_URL: data.ROOT_URL.replace(/\/$/, '') }
}

/**
 * Returns an error for a name that looks like a misspelled setting: it would be ignored, and Korvana might start with
 * an empty database. Short settings are left out, since other programs have similar names.
 */
function misspelled(name: string, environment: object): string | undefined {
  if (name in schema.shape) return undefined
  const meant = Object.keys(schema.shape).find((known) =>
    known.length > 5 && !(known in environment) && isSlip(name.toUpperCase(), known))
  return meant && `${name}: no es un ajuste de Korvana. ¿Querías decir ${meant}?`
}

/** True if the names differ in one letter that is missing, added or wrong, or in two that are swapped. */
function isSlip(written: string, meant: string): boolean {
  let start = 0
  while (start < meant.length && written[start] === meant[start]) start++
  const [left, right] = [written.slice(start), meant.slice(start)]
  return left === right || left.slice(1) === right || left === right.slice(1) || left.slice(1) === right.slice(1)
    || (left.slice(2) === right.slice(2) && left[0] === right[1] && left[1] === right[0])
}

/** An error that the operator can fix, so it is printed in one line. */
export class SettingsError extends Error {}

const ownAuthority = 'el certificado de PostgreSQL es de una autoridad propia. Guárdala en un archivo, y añade '
  + '?sslmode=verify-full&sslrootcert=/ruta/ca.crt a la dirección'

/** How to fix an error of the system or of PostgreSQL, by its code, or by its text if it has none. */
const remedies: Record<string, string> = {
  'EACCES': 'Korvana no tiene permiso. Si se inicia como root, trabaja con el usuario al que pertenece DATA_DIR',
  'EADDRINUSE': 'otro programa ya usa ese puerto. Termínalo, o elige otro puerto',
  'EADDRNOTAVAIL': 'esa dirección no es de esta máquina',
  'ECONNREFUSED': 'PostgreSQL no responde ahí. Comprueba que está en marcha, y su puerto',
  'ENOENT': 'falta una carpeta, o el disco en el que está',
  'ENOTFOUND': 'no se encuentra ningún servidor con ese nombre',
  '28P01': 'PostgreSQL no acepta ese usuario con esa contraseña',
  '3D000': 'esa base de datos no existe. Créala con createdb',
  '42601': 'la base de datos tiene que estar en UTF-8. Créala con createdb --encoding UTF8 --template template0',
  '42883': 'Korvana necesita PostgreSQL 13 o una versión posterior',
  '25006': 'esa base de datos es de solo lectura. Escribe la dirección del servidor principal',
  '28000': 'PostgreSQL no deja entrar así. Si pide TLS, añade ?sslmode=verify-full a la dirección',
  '08P01': 'ese PgBouncer necesita ignore_startup_parameters = statement_timeout, idle_in_transaction_session_timeout',
  'UNABLE_TO_VERIFY_LEAF_SIGNATURE': ownAuthority,
  'SELF_SIGNED_CERT_IN_CHAIN': ownAuthority,
  'DEPTH_ZERO_SELF_SIGNED_CERT': ownAuthority,
  '42501': 'la base de datos tiene que ser de ese usuario',
  'SASL: SCRAM-SERVER-FIRST-MESSAGE: client password must be a string':
    'PostgreSQL pide una contraseña. Escríbela en la dirección: postgres://usuario:contraseña@servidor/base',
}

/**
 * Names the settings that have led to an error: `open(DATA_DIR).catch(blame('DATA_DIR'))`. Pass the `folder` that could
 * not be opened, since a full disk causes many different errors there.
 */
export const blame = (names: string, folder?: string) => (error: NodeJS.ErrnoException): never => {
  if (error instanceof SettingsError) throw error
  const isFull = isDiskFull(error) || (folder && !hasDiskSpace(folder))
  if (isFull) throw new SettingsError(`${names}: el disco está lleno. Libera espacio y reinicia.`)
  const remedy = remedies[error.code ?? error.message]
  const reason = error.message || error.code
  throw new SettingsError(`${names}: ${remedy ? `${remedy} (${reason})` : reason}`)
}

export function publicPart(settings: Settings): PublicSettings {
  const names = Object.keys(publicSettings) as (keyof PublicSettings)[]
  return Object.fromEntries(names.map((name) => [name, settings[name]])) as unknown as PublicSettings
}
