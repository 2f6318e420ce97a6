/** The settings that say which services the operator has set up. */
type Setup = Record<'FACEBOOK_PIXEL' | 'GOOGLE_ANALYTICS' | 'GOOGLE_TAG_MANAGER' | 'STRIPE_KEY' | 'INTERCOM', string>

type Directive = 'script-src' | 'connect-src' | 'img-src' | 'frame-src' | 'font-src' | 'media-src'

interface Service {
  /** The pages that use the service. */
  paths: Pick<RegExp, 'test'>
  /** True if the operator has set the service up. */
  isSet?(settings: Setup): boolean
  hosts: Partial<Record<Directive, string[]>>
}

// The patterns accept capitals, and a slash at the end, as the router does.

const signUp = /^\/acceso-usuarios-plataforma\/?$/i
/** The pages of a purchase. All have the same services: for others the page is reloaded, which would lose answers. */
const checkout = /^\/(formulario-inicial\/?|checkout-.+)$/i
const trainersSales = /^\/([^/]+\/landing\/?|formulario-inicial\/?|checkout-.+)$/i
/** The links in mails that give access to everybody who has them. */
const secretLinks = /^\/(restablecer-|confirmar-email|invitacion-equipo)/i
/** The pages with the support chat: all but those of secret links, and those that may ask about people's health. */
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
 * The outside services from which pages load scripts. The server allows each page its own services and no others, so a
 * new one is only added here.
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

/** Returns the names of the services that a page may use. */
export const servicesOn = (path: string, settings: Setup): string[] =>
  Object.keys(services)
    .filter((name) => services[name]!.paths.test(path) && (services[name]!.isSet?.(settings) ?? true))

export const hostsOf = (names: string[], directive: string): string[] =>
  names.flatMap((name) => services[name]?.hosts[directive as Directive] ?? [])

/** True if the next page must not learn the address of this one. */
export const isSecretLink = (path: string) => secretLinks.test(path)

/** True for pages on which new clients answer questions about their health. No outside service may watch them. */
export const asksAboutHealth = (path: string) => /^\/(formulario-inicial|checkout-form)\b/i.test(path)
