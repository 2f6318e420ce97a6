import type { MethodSamples, PublicationSamples } from '../rights/sample'
import { foodMethods, foodPublications } from './foodSamples'
import { planMethods, planPublications } from './planSamples'

export const methods: MethodSamples = {
  ...foodMethods,
  ...planMethods,
}

export const publications: PublicationSamples = {
  ...foodPublications,
  ...planPublications,
}
