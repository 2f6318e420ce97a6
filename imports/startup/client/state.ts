import type { MemberRow, TrainerRow } from '@/both/account/rows'
import { declareState, persistent, temporary } from '@/client/platform/state'
import type { Role } from '@/collections/people'

/** The page's brand, and who works with whom. */
export const shellState = declareState({
  'rol': temporary<Role>('device'),
  /** The email given on one of the pages for signing in or up, so that the next one need not ask again. */
  'email': temporary<string>(),
  'subdomain': persistent<string>('device'),
  'colorBackground': temporary<string>(),
  'colorText': temporary<string>(),
  'team-professional': persistent<TrainerRow>('device'),
  'team-collaborators': persistent<MemberRow[]>(),
})
