/** What a phone app adds to the page that runs in it. */
export interface Phone {
  /** The app comes back to the foreground. */
  onResume(heard: () => void): void
  /** Starts the push service, where the app has one. */
  startPush(heard: PushListener): Promise<void>
}

export interface PushListener {
  /** The service knows this device under an id. */
  registered(playerId: string): void
  /** Somebody has opened a notice; `data` is what the server has sent along. */
  opened(data: unknown): void
}

/** A browser shows the same page and adds nothing. */
const browser: Phone = {
  onResume() {},
  async startPush() {},
}

export const isPhoneApp = () => window.Capacitor?.isNativePlatform() ?? false

/** The surroundings of this page. What only phones need is loaded there alone. */
export async function surroundings(): Promise<Phone> {
  return window.Capacitor?.isNativePlatform() ? (await import('./phoneApp')).phoneApp(window.Capacitor) : browser
}
