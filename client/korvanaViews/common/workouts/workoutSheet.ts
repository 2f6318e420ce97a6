import { h, watch } from 'vue'
import { ownClient } from '@/client/platform/accounts/people'
import { subscribe } from '@/client/platform/connection/subscriptions'
import type { WorkoutCopy } from '@/collections/workouts'
import { mailSheet, printSheet, type Sheet } from '../sheets/sheets'
import printBasicViewWorkouts from './printBasicViewWorkouts.vue'

export const printWorkoutSheet = (workout: WorkoutCopy): Promise<void> => withSheet(workout, printSheet)

/** Asks for confirmation, and mails a workout: a trainer to one of his clients, a client to himself. */
export function mailWorkoutSheet(workout: WorkoutCopy, clientId: string): Promise<boolean> {
  const text = ownClient.value
    ? 'Recibirá un correo electrónico con su entrenamiento, que podrá imprimir'
    : 'El cliente recibirá un correo electrónico con su entrenamiento, desde donde podrá imprimir la rutina'
  return withSheet(workout, (sheet) => mailSheet(sheet, { clientId, text, sent: 'El workout se ha enviado' }))
}

async function withSheet<Outcome>(workout: WorkoutCopy, use: (sheet: Sheet) => Promise<Outcome>): Promise<Outcome> {
  const pictures = subscribe('allExercisesImages')
  const ready = new Promise<void>((resolve) => watch(pictures.ready, (now) => now && resolve(), { immediate: true }))
  const content = h(printBasicViewWorkouts, { workout })
  try {
    return await use({ id: 'printbasicworkouts', title: workout.name, content, ready })
  } finally {
    pictures.stop()
  }
}
