import { z } from 'zod'
import { bodies } from '@/both/account/bodies'
import { flag, id, instant, text } from '@/server/platform/arguments'
import { forTrainers } from '@/server/platform/bodies'

/** How a trainer wants Korvana to work for him and his clients. */

const metric = z.object({ id, name: text(200), unit: text(50), date: instant })

export const preferenceMethods = {
  newCustomMetricForProfessional: forTrainers([metric], bodies.newCustomMetricForProfessional),
  deleteCustomMetricForProfessional: forTrainers([id], bodies.deleteCustomMetricForProfessional),
  chatPreferences: forTrainers([z.enum(['yes', 'no'])], bodies.chatPreferences),
  chatWelcomeMsg: forTrainers([text()], bodies.chatWelcomeMsg),
  printConfig: forTrainers([flag, flag], bodies.printConfig),
  notifyConfig: forTrainers([flag], bodies.notifyConfig),
}
