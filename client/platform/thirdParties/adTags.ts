import { loadThirdPartyScript } from './script'

/** Loads the tags that report visits to ad accounts. Commands wait in a list until the service's script is there. */

type Commands = ((...command: unknown[]) => void) & {
  callMethod?: (...command: unknown[]) => void
  queue?: unknown[]
}

declare global {
  interface Window {
    dataLayer?: unknown[]
    gtag?: (...command: unknown[]) => void
    fbq?: Commands
    _fbq?: Commands
  }
}

/** Sends a command to the Facebook pixel. */
export function facebookPixel(...command: unknown[]): void {
  window.fbq ??= installFacebookPixel()
  window.fbq(...command)
}

function installFacebookPixel(): Commands {
  const tell: Commands = (...command) =>
    tell.callMethod ? tell.callMethod(...command) : void tell.queue?.push(command)
  Object.assign(tell, { queue: [], push: tell, loaded: true, version: '2.0' })
  window._fbq ??= tell
  loadThirdPartyScript('https://connect.facebook.net/en_US/fbevents.js')
  return tell
}

/** Sets up Google's tag for one account. */
export function googleTag(id: string): void {
  const layer = (window.dataLayer ??= [])
  // Google's script needs the `arguments` object itself.
  window.gtag ??= function () {
    layer.push(arguments)
  }
  window.gtag('js', new Date())
  window.gtag('config', id)
  loadThirdPartyScript(`https://www.googletagmanager.com/gtag/js?id=${id}`)
}
