import type { Client } from '@/collections/clients'
import type { Professional } from '@/collections/professionals'
import type { Services } from '@/server/platform/services'
import type { StandIn } from './payments/standIn/standIn'

/** The services, and the people of the demonstration once they are stored. */
export interface Studio extends Services {
  laura: Professional
  diego: Professional
  /** In the order of `demoClients`. */
  clients: Client[]
  paymentService: StandIn
}

export type Records<Stored> = (studio: Studio) => Promise<Stored>

/**
 * Declares what an area adds to the studio. `fill` runs only once: an area that builds on another calls it as well, and
 * gets the same result.
 */
export function records<Stored>(fill: Records<Stored>): Records<Stored> {
  const filled = new WeakMap<Studio, Promise<Stored>>()
  return (studio) => {
    const stored = filled.get(studio) ?? fill(studio)
    filled.set(studio, stored)
    return stored
  }
}

export function clientNamed({ clients }: Studio, name: string): Client {
  const client = clients.find(({ personalData }) => personalData.name === name)
  if (!client) throw new Error(`The studio has no client ${name}`)
  return client
}
