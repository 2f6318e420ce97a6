import type { CustomMetric } from '@/collections/evolution'
import type { Preferences, Professional, ProfessionalPersonalData } from '@/collections/professionals'
import { now } from '@/collections/types'
import type { Body } from './body'
import { Refusal } from './caller'
import { bodyWeightId } from './evolution'

const noRecord = () => new Refusal('No encontramos tu perfil.')

export async function ownRecord({ db, caller }: Body): Promise<Professional> {
  const own = await db.professionals.get(caller.trainerId)
  if (!own) throw noRecord()
  return own
}

/** A change that trainers make to their own record, whatever their role. */
const own =
  <Args extends unknown[]>(change: (trainer: Professional, ...args: Args) => void) =>
  async ({ db, caller }: Body, ...args: Args): Promise<void> => {
    if (!(await db.professionals.update(caller.trainerId, (trainer) => change(trainer, ...args)))) throw noRecord()
  }

function integrate(trainer: Professional, integration: Partial<ProfessionalPersonalData>): void {
  Object.assign(trainer.personalData, integration, { updateAt: now() })
}

function prefer<K extends keyof Preferences>(trainer: Professional, about: K, choice: Preferences[K]): void {
  trainer.preferences = { ...trainer.preferences, [about]: { ...trainer.preferences?.[about], ...choice } }
}

/** Pages put the id of a pixel into the scripts of other companies. */
function pixelId(typed: string): string {
  const id = typed.trim()
  if (!/^\d*$/.test(id)) throw new Refusal('El identificador del píxel solo lleva cifras.')
  return id
}

/** The server sends clients' data to this address: only to an account at the e-mail-marketing service itself. */
function marketingAddress(typed: string): string {
  const [, account] = /^https:\/\/([a-z0-9-]+\.(?:api-us1|activehosted)\.com)(?:\/|$)/i.exec(typed.trim()) ?? []
  if (!account) throw new Refusal('Escribe la URL de tu cuenta de ActiveCampaign, como https://tu-cuenta.api-us1.com')
  return `https://${account.toLowerCase()}`
}

export const ownRecordBodies = {
  newCustomMetricForProfessional: own((trainer, metric: CustomMetric) => {
    trainer.customMetrics = [...(trainer.customMetrics ?? []), metric]
  }),
  deleteCustomMetricForProfessional: own((trainer, metricId: string) => {
    if (metricId === bodyWeightId) throw new Refusal('El peso corporal no se puede eliminar.')
    trainer.customMetrics = trainer.customMetrics?.filter(({ id }) => id !== metricId)
  }),

  insertPixelAds: own((trainer, id: string) => integrate(trainer, { adsPixel: pixelId(id) })),
  deletePixelAds: own((trainer) => integrate(trainer, { adsPixel: '' })),
  insertPixelFb: own((trainer, id: string) => integrate(trainer, { fbPixel: pixelId(id) })),
  deletePixelFb: own((trainer) => integrate(trainer, { fbPixel: '' })),
  /** The key that comes with the address is for the server alone. */
  insertActiveCampaign: own((trainer, address: string) => {
    integrate(trainer, { activeCampaign: { URL: marketingAddress(address) } })
  }),
  deleteActiveCampaign: own((trainer) => integrate(trainer, { activeCampaign: {} })),

  chatPreferences: own((trainer, withAll: 'yes' | 'no') => prefer(trainer, 'chat', { withAll })),
  chatWelcomeMsg: own((trainer, text: string) => prefer(trainer, 'chat', { welcomeMsg: text || false })),
  printConfig: own((trainer, workout: boolean, nutriPlan: boolean) => prefer(trainer, 'print', { workout, nutriPlan })),
  notifyConfig: own((trainer, calEvent: boolean) => prefer(trainer, 'notify', { calEvent })),

  /** The plan is no longer sold; who has it keeps it. */
  updateRemovedPlanField: own((trainer, planId: string) => {
    const plan = trainer.paymentsData?.products?.find(({ id }) => id === planId)
    if (plan) Object.assign(plan, { removed: true, updateAt: now() })
  }),
}
