import type { MemberRow, TrainerRow } from '@/both/account/rows'
import { declareState, persistent, temporary } from '@/client/platform/state'
import type { Role } from '@/collections/people'

/** Whose brand the page wears, and who works with whom. */
export const shellState = declareState({
  'rol': temporary<Role>('device'),
  /** Given on one of the pages by which people come in: the next one need not ask again. */
  'email': temporary<string>(),
  'subdomain': persistent<string>('device'),
  'colorBackground': temporary<string>(),
  'colorText': temporary<string>(),
  'team-professional': persistent<TrainerRow>('device'),
  'team-collaborators': persistent<MemberRow[]>(),
})
