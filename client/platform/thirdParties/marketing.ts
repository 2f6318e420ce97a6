import { settings } from '../settings'
import { facebookPixel, googleTag } from './adTags'
import { loadThirdPartyScript } from './script'

/** The operator's own marketing tags, for the page on which trainers sign up. */

const { FACEBOOK_PIXEL, GOOGLE_ANALYTICS, GOOGLE_TAG_MANAGER } = settings

export function reportVisit(): void {
  if (FACEBOOK_PIXEL) {
    facebookPixel('init', FACEBOOK_PIXEL)
    facebookPixel('track', 'PageView')
  }
  if (GOOGLE_ANALYTICS) googleTag(GOOGLE_ANALYTICS)
  if (GOOGLE_TAG_MANAGER) {
    const layer = (window.dataLayer ??= [])
    layer.push({ 'gtm.start': Date.now(), 'event': 'gtm.js' })
    loadThirdPartyScript(`https://www.googletagmanager.com/gtm.js?id=${GOOGLE_TAG_MANAGER}`)
  }
}

export function reportSignUp(): void {
  if (FACEBOOK_PIXEL) facebookPixel('track', 'CompleteRegistration')
  if (GOOGLE_ANALYTICS) window.gtag?.('event', 'sign_up')
}
