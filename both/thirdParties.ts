/** The settings that say which services the operator has set up. */
type Setup = Record<'FACEBOOK_PIXEL' | 'GOOGLE_ANALYTICS' | 'GOOGLE_TAG_MANAGER' | 'STRIPE_KEY' | 'INTERCOM', string>

type Directive = 'script-src' | 'connect-src' | 'img-src' | 'frame-src' | 'font-src' | 'media-src'

interface Service {
  /** The pages that use it. */
  paths: Pick<RegExp, 'test'>
  /** Whether the operator has set it up. */
  isSet?(settings: Setup): boolean
  hosts: Partial<Record<Directive, string[]>>
}

// An address is the same in capitals, and with a slash at its end: the router takes it either way.

const signUp = /^\/acceso-usuarios-plataforma\/?$/i
/** These pages hand on answers that a page loaded anew would lose, so all of them may use the same services. */
const checkout = /^\/(formulario-inicial\/?|checkout-.+)$/i
const trainersSales = /^\/([^/]+\/landing\/?|formulario-inicial\/?|checkout-.+)$/i
/** The links of mails that let in whoever has them. */
const secretLinks = /^\/(restablecer-|confirmar-email|invitacion-equipo)/i
/** The support chat stays away from them, and from where people are asked about their health. */
const supported = { test: (path: string) => !secretLinks.test(path) && !checkout.test(path) }

const facebook = {
  'script-src': ['https://connect.facebook.net'],
  'connect-src': ['https://connect.facebook.net', 'https://www.facebook.com'],
  'img-src': ['https://www.facebook.com'],
}
const googleTags = {
  'script-src': ['https://www.googletagmanager.com'],
  'connect-src': ['https://*.google-analytics.com', 'https://*.analytics.google.com', 'https://*.googletagmanager.com'],
  'img-src': ['https://*.google-analytics.com', 'https://*.googletagmanager.com'],
}
const googleAds = {
  'script-src': [
    'https://www.googletagmanager.com',
    'https://www.googleadservices.com',
    'https://googleads.g.doubleclick.net',
  ],
  'connect-src': ['https://www.google.com', 'https://*.doubleclick.net', 'https://www.googleadservices.com'],
  'img-src': ['https://www.google.com', 'https://*.doubleclick.net', 'https://www.googleadservices.com'],
  'frame-src': ['https://td.doubleclick.net', 'https://www.googletagmanager.com'],
}

/**
 * The services outside Korvana that pages load scripts from. The server allows each page its own and no others, so
 * this table is the only place to add one.
 */
const services: Record<string, Service> = {
  operatorsPixel: { paths: signUp, isSet: ({ FACEBOOK_PIXEL }) => !!FACEBOOK_PIXEL, hosts: facebook },
  operatorsTags: {
    paths: signUp,
    isSet: ({ GOOGLE_ANALYTICS, GOOGLE_TAG_MANAGER }) => !!(GOOGLE_ANALYTICS || GOOGLE_TAG_MANAGER),
    hosts: googleTags,
  },
  trainersPixel: { paths: trainersSales, hosts: facebook },
  trainersAds: { paths: trainersSales, hosts: googleAds },
  cardPayment: {
    paths: checkout,
    isSet: ({ STRIPE_KEY }) => !!STRIPE_KEY,
    hosts: {
      'script-src': ['https://js.stripe.com', 'https://*.js.stripe.com'],
      'connect-src': ['https://api.stripe.com'],
      'frame-src': ['https://js.stripe.com', 'https://*.js.stripe.com', 'https://hooks.stripe.com'],
      'img-src': ['https://*.stripe.com'],
    },
  },
  supportChat: {
    paths: supported,
    isSet: ({ INTERCOM }) => !!INTERCOM,
    hosts: {
      'script-src': ['https://widget.intercom.io', 'https://js.intercomcdn.com'],
      'connect-src': ['https://*.intercom.io', 'wss://*.intercom.io', 'https://*.intercomcdn.com'],
      'img-src': ['https://*.intercomcdn.com', 'https://*.intercomassets.com'],
      'font-src': ['https://*.intercomcdn.com'],
      'media-src': ['https://*.intercomcdn.com'],
    },
  },
}

/** The names of the services that a page may use. */
export const servicesOn = (path: string, settings: Setup): string[] =>
  Object.keys(services)
    .filter((name) => services[name]!.paths.test(path) && (services[name]!.isSet?.(settings) ?? true))

export const hostsOf = (names: string[], directive: string): string[] =>
  names.flatMap((name) => services[name]?.hosts[directive as Directive] ?? [])

/** Whether the next page must not learn from where it was opened. */
export const isSecretLink = (path: string) => secretLinks.test(path)

/** Where new clients answer questions about their health: no service may watch. */
export const asksAboutHealth = (path: string) => /^\/(formulario-inicial|checkout-form)\b/i.test(path)
