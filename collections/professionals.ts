import type { CustomMetric } from './evolution'
import type { FormTemplate } from './forms'
import type { LandingInfo } from './landing'
import type { SubscriptionPlan } from './payments'
import type { Compliance, Consents, Notifications, ServiceMode } from './people'
import type { Document, Instant } from './types'

/**
 * A trainer: the owner of a business, or a collaborator on an owner's team, who works with the owner's brand, tags,
 * forms, metrics and payment account.
 */
export interface Professional extends Document {
  userId: string
  /** The id of the invitation that a collaborator has accepted. */
  guestId?: string
  personalData: ProfessionalPersonalData
  subscriptionData: {
    /** The id of the team's owner, on collaborators only. */
    teamProfessional?: string
    mode?: ServiceMode
    compliance: Compliance
    lastActivity?: Instant
    numberOfClients?: number
    /** The campaign that brought an owner to the sign-up. */
    utmSources?: { utm_source?: string; utm_medium?: string; utm_campaign?: string }
  }
  preferences?: Preferences
  /** How far ahead clients may book live sessions. */
  bookingPreferences?: { bookSince?: 'all' | 'week' | 'day' }
  /** The section that the clients' bottom bar offers, by default nutrition. */
  appFooterType?: 'sessions' | 'nutrition'
  customMetrics?: CustomMetric[]
  clientTags?: string[]
  exerciseTags?: string[]
  forms?: FormTemplate[]
  paymentsData?: {
    /** The connected account at the payment service. */
    stripe_user_id?: string
    /** True if the service has restricted the account. It stays connected, since clients have to be able to cancel. */
    cannotCharge?: boolean
    /** The account that is connected, is being set up, or was connected last. */
    knownAccount?: string
    products?: SubscriptionPlan[]
    /** Limit of client places; -1 for none. */
    maxActiveClients?: number
  }
  landingInfo?: LandingInfo
  /** How many clients a collaborator has, with a paid plan and as guests. */
  calculatedClients?: { activeClientsPay: number; activeClientsGuest: number }
  /** `connected` is true if a video-meeting account is connected. */
  zoomData?: { connected?: true }
  notifications?: Notifications
  consents?: Consents
  createdAt: Instant
}

export interface ProfessionalPersonalData {
  /** Missing until an owner has finished the first-run wizard, as is the phone. */
  name?: string
  surname?: string
  email: string
  phone?: string
  /** "YYYY-MM-DD" */
  birthdate?: string
  description?: string
  /** The business, its size and its brand belong to owners only. */
  business?: string
  businessNumber?: '1-5' | '6-15' | '16-30' | '31-50' | '+50' | 'noClients' | 'noPorfessional'
  subdomain?: string
  /** `Images` ids. */
  images?: { profileId?: string; logoId?: string }
  /** "#" and six hex digits. */
  colorBackground?: string
  colorText?: string
  /** The links to the business's own phone app. */
  linkToStores?: { android?: string; ios?: string }
  /** Empty once removed, like `fbPixel`. */
  adsPixel?: string
  fbPixel?: string
  /** The email marketing account; its key stays on the server. */
  activeCampaign?: { URL?: string }
  /** The last change of the pixels or the email marketing account. Stored with this spelling. */
  updateAt?: Instant
}

export interface Preferences {
  chat?: {
    /** "no": only with the clients assigned to this trainer. */
    withAll?: 'yes' | 'no'
    /** Sent to every new client. */
    welcomeMsg?: string | false
  }
  /** The sheets that clients may print. */
  print?: { workout?: boolean; nutriPlan?: boolean }
  /** `calEvent` is true if clients are told every morning what is planned for them. */
  notify?: { calEvent?: boolean }
}
