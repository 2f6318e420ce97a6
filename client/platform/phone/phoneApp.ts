import type { Phone } from './phone'

/** The phone app around the page: a Capacitor shell with its own plug-ins and that of the push service. */

declare global {
  interface Window {
    Capacitor?: Capacitor
    plugins?: { OneSignal?: OneSignal }
  }
}

interface Capacitor {
  isNativePlatform(): boolean
  Plugins: {
    App: {
      addListener(event: 'resume', heard: () => void): unknown
      addListener(event: 'appUrlOpen', heard: (event: { url: string }) => void): unknown
    }
    /** The app's own settings, which differ from one trainer's app to another's. */
    AppSettings: { get(options: { keys: string[] }): Promise<Record<string, string | undefined>> }
  }
}

/** The part of the push service's plug-in that is used here. */
interface OneSignal {
  Debug: { setLogLevel(level: number): void; setAlertLevel(level: number): void }
  initialize(appId: string): void
  Notifications: {
    addEventListener(event: 'click', heard: (event: { notification: { additionalData?: unknown } }) => void): void
    requestPermission(fallbackToSettings: boolean): Promise<boolean>
  }
  User: {
    pushSubscription: {
      getIdAsync(): Promise<string | null>
      addEventListener(event: 'change', heard: (event: { current: { id?: string } }) => void): void
    }
  }
}

export const phoneApp = ({ Plugins: { App, AppSettings } }: Capacitor): Phone => ({
  onResume: (heard) => void App.addListener('resume', heard),

  async start({ linked, registered, opened }) {
    const { onesignalappid, universallink } = await AppSettings.get({ keys: ['onesignalappid', 'universallink'] })
    if (universallink) App.addListener('appUrlOpen', ({ url }) => url.startsWith(universallink) && linked())

    const service = window.plugins?.OneSignal
    if (!onesignalappid || !service) return

    const [everything, nothing] = [6, 0]
    service.Debug.setLogLevel(everything)
    service.Debug.setAlertLevel(nothing)
    service.initialize(onesignalappid)
    service.Notifications.addEventListener('click', ({ notification }) => opened(notification.additionalData))

    const { pushSubscription } = service.User
    const tell = (id?: string | null) => void (id && registered(id))
    pushSubscription.addEventListener('change', ({ current }) => tell(current.id))
    tell(await pushSubscription.getIdAsync())
    await service.Notifications.requestPermission(false)
  },
})
