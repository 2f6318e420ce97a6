import { effectScope, watch } from 'vue'
import { views } from '@/client/korvanaViews/common/evolution/views'
import { areUpcomingCurrent, keepUpcoming } from '@/client/korvanaViews/loggedIn/client/planning/upcoming'
import { Images } from '@/client/modules/Images'
import { userId } from '@/client/platform/accounts/accounts'
import { ownClient } from '@/client/platform/accounts/people'
import { Conversations, Exercises, Professionals, Recipes } from '@/client/platform/collections'
import { tidyFeeds } from '@/client/platform/connection/feeds'
import { refusal, subscribe } from '@/client/platform/connection/subscriptions'
import { keepPictures } from '@/client/platform/device/worker'
import { until } from '@/client/platform/until'

/**
 * Fetches what a client may want to read offline, as soon as there is a connection: her agenda, diet, recipes, progress
 * and last messages. It does so even if she has only signed in. The data of a subscription stays on the device
 * (`connection/feeds.ts`).
 */
export async function prefetch(): Promise<void> {
  keepUpcoming()
  const scope = effectScope(true)
  const fetched = (open: () => ReturnType<typeof subscribe>[]) => {
    const subscriptions = scope.run(open) ?? []
    const haveCome = () => areUpcomingCurrent.value && subscriptions.every(({ isCurrent }) => isCurrent.value)
    // After a refusal some data will never come, so the rest does not wait for it.
    return until(() => haveCome() || !!refusal.value)
  }
  try {
    await fetched(() => [
      subscribe('allExercisesImages'),
      subscribe('clientProfileByUserIdNutri', [userId.value]),
      subscribe('clientProfileByUserIdEvolution', [userId.value]),
      subscribe('clientBodyPhotos', () => ownClient.value && [ownClient.value._id]),
      subscribe('recipesClient', [userId.value]),
      subscribe('allRecipesImages'),
      subscribe('allConversationsClients'),
      subscribe('singleProfessionalForClient'),
      subscribe('singleCollaboratorForClient'),
    ])
    await fetched(() => partners().flatMap((id) => [
      subscribe('allMessagesOfId', [id, latestMessages]),
      subscribe('allVoiceNotes', [id]),
    ]))
    keepPictures([...pictures(), ...progressPhotos()])
  } finally {
    scope.stop()
  }
  await tidyFeeds()
}

const latestMessages = 100
const most = { partners: 5, pictures: 100, photos: 100 }

function partners(): string[] {
  const talking = Conversations.find().flatMap((each) => ('clientId' in each ? each.professionalId : []))
  return [...new Set([...talking, ...Professionals.find().map(({ _id }) => _id)])].slice(0, most.partners)
}

/** Returns the pictures to store, up to the limit: people, the coming week's exercises, and then recipes. */
function pictures(): string[] {
  const people = Professionals.find().flatMap(({ personalData: { images } }) => [images?.profileId, images?.logoId])
  const ofRecipes = Recipes.find().flatMap(({ images }) => (images || []).slice(0, 1))
  return addressesOf([ownClient.value?.imgId, ...people, ...ofExercises(), ...ofRecipes])
}

const ofExercises = () => Exercises.find().flatMap(({ images }) => images || [])

const addressesOf = (ids: (string | undefined)[]): string[] =>
  [...new Set(ids)].flatMap((id) => Images.link(id) ?? []).slice(0, most.pictures)

// A new workout may arrive while the page is open.
watch(() => addressesOf(ofExercises()).join(), () => keepPictures(addressesOf(ofExercises())))

/** Returns the small pictures that her gallery shows, the newest first. */
const progressPhotos = (): string[] =>
  (ownClient.value?.evolution?.photos ?? [])
    .flatMap((set) => views.flatMap(({ view }) => Images.small(set[view]) ?? []))
    .slice(0, most.photos)
