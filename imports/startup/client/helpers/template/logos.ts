import { effectScope, watch } from 'vue'
import type { TrainerRow } from '@/both/account/rows'
import { haveLogosCome, Images } from '@/client/modules/Images'
import { account, hasRole, userId } from '@/client/platform/accounts/accounts'
import { ownClient, ownTrainer, trainerAt } from '@/client/platform/accounts/people'
import { Guests, Professionals } from '@/client/platform/collections'
import { ask } from '@/client/platform/connection/calls'
import { subscribe } from '@/client/platform/connection/subscriptions'
import { settings } from '@/client/platform/settings'
import { saidByLink } from '@/client/platform/thirdParties/privateQuery'
import { router } from '../../router'
import { shellState } from '../../state'

/** The brand of the page, which is always that of one trainer. */

/** Returns a signed-in user's brand: his own, that of the client's trainer, or that of the collaborator's manager. */
function ownBrand(): TrainerRow | undefined {
  if (hasRole('professional')) return ownTrainer.value
  if (hasRole('client')) return Professionals.get(ownClient.value?.subscriptionData.professionalId)
  const manager = shellState['team-professional']
  return manager?._id === ownTrainer.value?.subscriptionData.teamProfessional ? manager : undefined
}

/** Returns the brand of a public page, which its address names. */
export function publicBrand(): TrainerRow | undefined {
  return shellState.subdomain ? trainerAt(shellState.subdomain) : undefined
}

const isInvitation = () => router.currentRoute.value.name === 'invitationCollaborators'

/** Returns the brand of the team that an invited person joins. */
function invitingBrand(): TrainerRow | undefined {
  const guest = Guests.get(saidByLink(router.currentRoute.value, 'id'))
  return Professionals.get(guest?.professionalId)
}

/** True on pages of the checkout, which have the seller's brand even for a signed-in buyer. */
const isCheckout = () => /^\/checkout-/i.test(router.currentRoute.value.path)

export function brandTrainer(): TrainerRow | undefined {
  if (isInvitation()) return invitingBrand()
  return account.value?.roles.length && !isCheckout() ? ownBrand() : publicBrand()
}

/**
 * Returns the page's logo, if it has one. Korvana's own is used only on pages that were built for no trainer's brand,
 * and never while the trainer's is still loading.
 */
export function logoTrainer(): { link: string } | '' {
  const trainer = (isInvitation() && ownBrand()) || brandTrainer()
  const logoId = trainer?.personalData.images?.logoId
  const link = Images.link(logoId)
  if (link) return { link }
  if (logoId && !haveLogosCome.value) return ''
  return settings.SUBDOMAIN === 'app' ? { link: '/img/logo-korvana-3.0.png' } : ''
}

/** Returns the page's two colours. Once known they stay, until the trainer saves others or somebody else signs in. */
export function personalColor() {
  const kept = { colorBackground: shellState.colorBackground, colorText: shellState.colorText }
  const isKnown = kept.colorBackground && kept.colorText
  const { colorBackground, colorText } = isKnown ? kept : (brandTrainer()?.personalData ?? {})
  return colorBackground ? { colorBackground, colorText, colorBackgroundWithout: colorBackground.slice(1) } : undefined
}

const storedColours = (trainer: TrainerRow | undefined) =>
  [trainer?.personalData?.colorBackground, trainer?.personalData?.colorText].join('')

function forgetColours(): void {
  shellState.colorBackground = undefined
  shellState.colorText = undefined
}

/** Stores the record of a collaborator's manager on the device, to be used until the current one has loaded. */
function followManager(): void {
  const { ready } = subscribe('singleProfessionalForCollaborator', () => (hasRole('collaborator') ? [] : undefined))
  watch(() => ready.value && Professionals.get(ownTrainer.value?.subscriptionData.teamProfessional), (manager) => {
    if (manager) shellState['team-professional'] = manager
  })
}

let started = false

/** Loads the records that make up the brand, and keeps them up to date while the page is open. */
export function useBrand(): void {
  if (started) return
  started = true
  effectScope(true).run(() => {
    subscribe('exposedProfessionalBySubdomain', () => {
      const isPublic = !userId.value || router.currentRoute.value.meta.group === 'exposed'
      // The checkout pages load the brand themselves, with the plan that their address names.
      return isPublic && !isCheckout() ? [shellState.subdomain] : undefined
    })

    followManager()

    // Members join or leave while the page is closed, so the stored team is only used at first.
    watch(() => hasRole('professional') && userId.value, (id) => {
      // The list of clients loads the team itself.
      if (!id || router.currentRoute.value.name === 'clients') return
      ask('allCollaborators', id).then((team) => (shellState['team-collaborators'] = team), console.warn)
    }, { immediate: true })

    watch(userId, forgetColours)
    // New colours that the owner saves are shown on his own open pages, and on those of his team and his clients.
    watch(() => userId.value && storedColours(ownBrand()), (colours) => colours && forgetColours())
    watch(personalColor, (colours) => {
      if (!colours) return
      shellState.colorBackground = colours.colorBackground
      shellState.colorText = colours.colorText
    }, { immediate: true })
  })
}
