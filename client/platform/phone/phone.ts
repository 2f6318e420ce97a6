/** What a phone app adds to the page that runs in it. */
export interface Phone {
  /** The app comes back to the foreground. */
  onResume(heard: () => void): void
  /** Starts what the app's settings name: its own links, and the push service. */
  start(heard: PhoneListener): Promise<void>
}

interface PhoneListener {
  /** One of the app's own links has been followed. */
  linked(): void
  /** The push service knows this device under an id. */
  registered(playerId: string): void
  /** Somebody has opened a notice; `data` is what the server has sent along. */
  opened(data: unknown): void
}

/** A browser shows the same page and adds nothing. */
const browser: Phone = {
  onResume() {},
  async start() {},
}

export const isPhoneApp = () => window.Capacitor?.isNativePlatform() ?? false

/** The surroundings of this page. What only phones need is loaded there alone. */
export async function surroundings(): Promise<Phone> {
  return window.Capacitor?.isNativePlatform() ? (await import('./phoneApp')).phoneApp(window.Capacitor) : browser
}
