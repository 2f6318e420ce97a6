import { bodyWeightId, mostMetrics } from '@/both/evolution/metrics'
import type { CustomMetric } from '@/collections/evolution'
import type { Preferences, Professional, ProfessionalPersonalData } from '@/collections/professionals'
import { changeOwnRecord } from '../ownRecord'
import { Refusal } from '../platform/caller'
import type { MutationContext } from '../platform/mutation'
import { expectUnchanged } from '../platform/versions'

/** Makes a mutation that writes or clears the settings of an outside service in the trainer's record. */
const integrate =
  <Args extends unknown[]>(integration: (...args: Args) => Partial<ProfessionalPersonalData>) =>
    (context: MutationContext, ...args: Args) => changeOwnRecord(({ personalData }) =>
      void Object.assign(personalData, integration(...args), { updateAt: context.at }))(context)

function prefer<K extends keyof Preferences>(trainer: Professional, about: K, choice: Preferences[K]): void {
  trainer.preferences = { ...trainer.preferences, [about]: { ...trainer.preferences?.[about], ...choice } }
}

/** Returns the id of an advertising pixel. Digits only, since pages put it into the scripts of other companies. */
function pixelId(typed: string): string {
  const id = typed.trim()
  if (!/^\d*$/.test(id)) throw new Refusal('El identificador del píxel solo lleva cifras.')
  return id
}

/** Returns scheme and host of a typed address. The server decides whether clients' data may be sent there. */
export const marketingAddress = (typed: string): string =>
  /^https?:\/\/[^/]+/.exec(typed.trim().toLowerCase())?.[0] ?? ''

export const mutations = {
  newCustomMetricForProfessional: changeOwnRecord((trainer, metric: CustomMetric) => {
    const others = trainer.customMetrics?.filter(({ id }) => id !== metric.id) ?? []
    if (!metric.name.trim()) throw new Refusal('Escribe el nombre de la métrica.')
    // One less than a client may have, since each client also has the body weight.
    if (others.length >= mostMetrics - 1) throw new Refusal('Ya no caben más métricas. Elimina una antes.')
    trainer.customMetrics = [...others, metric]
  }),
  deleteCustomMetricForProfessional: changeOwnRecord((trainer, metricId: string) => {
    if (metricId === bodyWeightId) throw new Refusal('El peso corporal no se puede eliminar.')
    trainer.customMetrics = trainer.customMetrics?.filter(({ id }) => id !== metricId)
  }),

  insertPixelAds: integrate((id: string) => ({ adsPixel: pixelId(id) })),
  deletePixelAds: integrate(() => ({ adsPixel: '' })),
  insertPixelFb: integrate((id: string) => ({ fbPixel: pixelId(id) })),
  deletePixelFb: integrate(() => ({ fbPixel: '' })),
  /** Stores only the address. The key that comes with it is a secret, which the server stores elsewhere. */
  insertActiveCampaign: integrate((address: string) => ({ activeCampaign: { URL: marketingAddress(address) } })),
  deleteActiveCampaign: integrate(() => ({ activeCampaign: {} })),

  changeAppMenu: changeOwnRecord((trainer, _accountId: string, menu: 'sessions' | 'nutrition') => {
    trainer.appFooterType = menu
  }),
  bookingPreferences: changeOwnRecord((trainer, bookSince: 'all' | 'week' | 'day') => {
    trainer.bookingPreferences = { bookSince }
  }),
  chatPreferences: changeOwnRecord((trainer, withAll: 'yes' | 'no') => prefer(trainer, 'chat', { withAll })),
  chatWelcomeMsg: changeOwnRecord((trainer, text: string, known?: string | null) => {
    expectUnchanged(trainer.preferences?.chat?.welcomeMsg || '', known)
    prefer(trainer, 'chat', { welcomeMsg: text || false })
  }),
  printConfig: changeOwnRecord((trainer, workout: boolean, nutriPlan: boolean) =>
    prefer(trainer, 'print', { workout, nutriPlan })),
  notifyConfig: changeOwnRecord((trainer, calEvent: boolean) => prefer(trainer, 'notify', { calEvent })),

  /** Runs only on the page. The server has its own method, which also deletes the former pictures. */
  updateLogoOrImage: changeOwnRecord((trainer, _id?: string, profileId?: string, logoId?: string) => {
    const { images } = trainer.personalData
    trainer.personalData.images = {
      profileId: profileId || images?.profileId,
      logoId: logoId || images?.logoId,
    }
  }),
}
