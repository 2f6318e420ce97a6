import { shallowReactive } from 'vue'
import type { Client, SessionVoucher } from '@/collections/clients'
import type { ClientForm, FormTemplate } from '@/collections/forms'
import type { NutritionPlan } from '@/collections/nutrition'
import type { SubscriptionPlan } from '@/collections/payments'
import type { Professional } from '@/collections/professionals'
import type { Instant } from '@/collections/types'
import type { WorkoutItem } from '@/collections/workouts'
import type { SignUpAnswers } from '@/client/korvanaViews/exposed/landingTrainers/signUpAnswers'
import type { Role } from '@/server/database/documents'

/**
 * What screens hand to each other: a reactive value for each key, read and written from anywhere.
 *
 * A persistent value survives a reload. What belongs to the account is forgotten at sign-out, what belongs to the
 * device stays. A name that ends in `*` stands for many keys: here, one for each calendar event.
 */
const declared = {
  'rol': key<Role>('temporary', 'device'),
  'needUpdate': key<boolean>('temporary', 'device'),
  'subdomain': key<string>('persistent', 'device'),
  'colorBackground': key<string>('temporary', 'account'),
  'colorText': key<string>('temporary', 'account'),
  'team-professional': key<Professional>('persistent', 'device'),
  'team-collaborators': key<Professional[]>('persistent', 'account'),

  'priColor': key<string>('temporary', 'account'),
  'secColor': key<string>('temporary', 'account'),
  'profilePhotoImgId': key<string>('temporary', 'account'),
  'logoImgId': key<string>('temporary', 'account'),

  'business-name': key<string>('temporary', 'device'),
  'product': key<SubscriptionPlan>('temporary', 'device'),
  'set-goal': key<string>('temporary', 'device'),
  'clientSignUpTags': key<string[]>('temporary', 'device'),
  'formCompleted': key<Partial<SignUpAnswers>>('temporary', 'device'),

  'selected-chat': key<string>('temporary', 'account'),
  'selected-chat-profile': key<ChatPartner>('temporary', 'account'),
  'selected-conversation': key<string>('temporary', 'account'),

  'select-collaborator': key<string>('temporary', 'account'),
  'clients-to-tag': key<string[]>('temporary', 'account'),
  'clients-to-assign': key<string[]>('temporary', 'account'),
  'clientsWithoutPlanification': key<Client[]>('temporary', 'account'),
  'originForTags': key<'active' | 'assignation'>('temporary', 'account'),

  'form-info': key<'initialForm' | ClientForm>('temporary', 'account'),
  'selectedForm': key<FormTemplate>('temporary', 'account'),
  'readOnlyForm': key<boolean>('temporary', 'account'),
  'edit-voucher': key<SessionVoucher>('temporary', 'account'),
  'sessionVoucher': key<SessionVoucher>('temporary', 'account'),

  'weekDaysToRepeat': key<boolean[]>('temporary', 'account'),
  'currentNutritionPlan': key<NutritionPlan>('temporary', 'account'),

  'cal-workout-exercises-*': key<WorkoutItem[]>('persistent', 'device'),
  'autosaveWorkout-*': key<{ startDate: Instant }>('persistent', 'device'),
}

export interface ChatPartner {
  _id: string
  name: string
  imgId?: string
  archived?: boolean
}

interface Key<Value> {
  lasts: 'temporary' | 'persistent'
  belongsTo: 'account' | 'device'
  /** Never set: carries the type of the value. */
  holds?: Value
}

function key<Value>(lasts: Key<Value>['lasts'], belongsTo: Key<Value>['belongsTo']): Key<Value> {
  return { lasts, belongsTo }
}

type Declared = typeof declared
type Names<Declaration> = Declaration extends `${infer Start}*` ? `${Start}${string}` : Declaration
type StateValues = { [K in keyof Declared as Names<K>]: NonNullable<Declared[K]['holds']> }
export type StateKey = keyof StateValues

const values: Partial<StateValues> = shallowReactive<Partial<StateValues>>({})
readStoredValues()

/** The value of a key, `undefined` while it has none. Reactive in templates, computed values and watchers. */
export function getState<K extends StateKey>(name: K): StateValues[K] | undefined {
  return values[name]
}

/**
 * Gives a key a value; `undefined` clears it. The store keeps a copy, so that a record changed afterwards changes
 * here only when it is set again. Values are plain data, as documents are.
 */
export function setState<K extends StateKey>(name: K, value: StateValues[K] | undefined): void {
  if (value === undefined) return clearState(name)
  const text = JSON.stringify(value)
  values[name] = JSON.parse(text)
  if (declarationOf(name)?.lasts === 'persistent') withStorage(storage => storage.setItem(storedAs(name), text))
}

export function clearState(name: StateKey): void {
  delete values[name]
  withStorage(storage => storage.removeItem(storedAs(name)))
}

/** Clears what belongs to the account, at sign-out. */
export function forgetAccount(): void {
  for (const name of Object.keys(values)) {
    if (isStateKey(name) && declarationOf(name)?.belongsTo === 'account') clearState(name)
  }
}

function declarationOf(name: string): Key<unknown> | undefined {
  const matches = (pattern: string) =>
    pattern.endsWith('*') ? name.startsWith(pattern.slice(0, -1)) : name === pattern
  return Object.entries(declared).find(([pattern]) => matches(pattern))?.[1]
}

function isStateKey(name: string): name is StateKey {
  return declarationOf(name) !== undefined
}

function storedAs(name: string): string {
  return `state.${name}`
}

function readStoredValues(): void {
  withStorage(storage => {
    for (const [entry, text] of Object.entries<string>(storage)) {
      const name = entry.replace(/^state\./, '')
      if (entry === name || !isStateKey(name) || declarationOf(name)?.lasts !== 'persistent') continue
      try {
        values[name] = JSON.parse(text)
      } catch {
        storage.removeItem(entry)
      }
    }
  })
}

/** A browser may refuse its storage or have it full: the page then works on without. */
function withStorage(use: (storage: Storage) => void): void {
  try {
    use(localStorage)
  } catch (error) {
    console.warn('The state of the page could not be stored', error)
  }
}
