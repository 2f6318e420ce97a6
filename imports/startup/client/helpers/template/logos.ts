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

/** Every page wears the brand of one trainer. */

/** Of a signed-in user: the own brand, that of the client's trainer, or that of the collaborator's manager. */
function ownBrand(): TrainerRow | undefined {
  if (hasRole('professional')) return ownTrainer.value
  if (hasRole('client')) return Professionals.get(ownClient.value?.subscriptionData.professionalId)
  const manager = shellState['team-professional']
  return manager?._id === ownTrainer.value?.subscriptionData.teamProfessional ? manager : undefined
}

/** Of a public page: the address names it. */
export function publicBrand(): TrainerRow | undefined {
  return shellState.subdomain ? trainerAt(shellState.subdomain) : undefined
}

const isInvitation = () => router.currentRoute.value.name === 'invitationCollaborators'

/** Whoever accepts an invitation sees the brand of the team that he joins. */
function invitingBrand(): TrainerRow | undefined {
  const guest = Guests.get(saidByLink(router.currentRoute.value, 'id'))
  return Professionals.get(guest?.professionalId)
}

/** Whoever buys sees the brand of the seller, also when he is signed in. */
const isCheckout = () => /^\/checkout-/i.test(router.currentRoute.value.path)

export function brandTrainer(): TrainerRow | undefined {
  if (isInvitation()) return invitingBrand()
  return account.value?.roles.length && !isCheckout() ? ownBrand() : publicBrand()
}

/**
 * The logo of the page, where it has one. Korvana's own stands in only on pages that were built for nobody's brand, and
 * never for a moment, before the trainer's has come.
 */
export function logoTrainer(): { link: string } | '' {
  const trainer = (isInvitation() && ownBrand()) || brandTrainer()
  const logoId = trainer?.personalData.images?.logoId
  const link = Images.link(logoId)
  if (link) return { link }
  if (logoId && !haveLogosCome.value) return ''
  return settings.SUBDOMAIN === 'app' ? { link: '/img/logo-korvana-3.0.png' } : ''
}

/** The two colours of the page. Once known they stay, until the trainer saves others or somebody else signs in. */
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

/** A collaborator's device keeps his manager's record, and goes by that until the present one is there. */
function followManager(): void {
  const { ready } = subscribe('singleProfessionalForCollaborator', () => (hasRole('collaborator') ? [] : undefined))
  watch(() => ready.value && Professionals.get(ownTrainer.value?.subscriptionData.teamProfessional), (manager) => {
    if (manager) shellState['team-professional'] = manager
  })
}

let started = false

/** Brings the records that the brand is made of, and keeps them up to date for as long as the page lives. */
export function useBrand(): void {
  if (started) return
  started = true
  effectScope(true).run(() => {
    subscribe('exposedProfessionalBySubdomain', () => {
      const isPublic = !userId.value || router.currentRoute.value.meta.group === 'exposed'
      // Those pages ask for the brand themselves, with the plan that their address names.
      return isPublic && !isCheckout() ? [shellState.subdomain] : undefined
    })

    followManager()

    // Others join or leave while the page is closed: what it has kept is only to begin with.
    watch(() => hasRole('professional') && userId.value, (id) => {
      // The list of clients asks by itself.
      if (!id || router.currentRoute.value.name === 'clients') return
      ask('allCollaborators', id).then((team) => (shellState['team-collaborators'] = team), console.warn)
    }, { immediate: true })

    watch(userId, forgetColours)
    // Colours that the owner saves reach his own open pages, and those of his team and his clients.
    watch(() => userId.value && storedColours(ownBrand()), (colours) => colours && forgetColours())
    watch(personalColor, (colours) => {
      if (!colours) return
      shellState.colorBackground = colours.colorBackground
      shellState.colorText = colours.colorText
    }, { immediate: true })
  })
}
