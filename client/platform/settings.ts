import type { PublicSettings } from '@/server/platform/settings'

/** The operator's public settings, which the server writes into the page. */
export const settings = JSON.parse(document.getElementById('platform-settings')?.textContent ?? '{}') as PublicSettings
