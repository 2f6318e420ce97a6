/** The functions that the phone app adds to the page inside it. */
export interface Phone {
  /** Calls `heard` whenever the app comes back to the foreground. */
  onResume(heard: () => void): void
  /** Starts what the app's settings name: its own links, and the push service. */
  start(heard: PhoneListener): Promise<void>
}

interface PhoneListener {
  /** Called when somebody has followed one of the app's own links. */
  linked(): void
  /** Called when the push service has given this device an id. */
  registered(playerId: string): void
  /** Called when somebody has opened a notification. `data` is what the server has sent with it. */
  opened(data: unknown): void
}

/** Used in a browser, which adds nothing to the page. */
const browser: Phone = {
  onResume() {},
  async start() {},
}

export const isPhoneApp = () => window.Capacitor?.isNativePlatform() ?? false

/** Returns the functions of the phone app, or those of a browser. The phone app's code is only loaded there. */
export async function surroundings(): Promise<Phone> {
  return window.Capacitor?.isNativePlatform() ? (await import('./phoneApp')).phoneApp(window.Capacitor) : browser
}
