import { method } from '@/server/platform/declare'

export const versionMethods = {
  /** Returns the version that phones should have. */
  checkVersion: method('anyone', [], ({ settings }) => settings.APP_VERSION),
}
