import type { Area } from '@/server/platform/area'
import { checkoutMethods } from './checkout'
import { connectingMethods } from './connecting'
import { couponMethods } from './coupons'
import { hearEvent } from './events'
import { figureMethods } from './figures'
import { followAccounts, followUntold, putOffCharges } from './nightly'
import { offerMethods } from './offers'
import { sweepOrders } from './orders/settle'
import { planMethods } from './plans'
import { productMethods, productPublications } from './products'
import { subscriptionMethods } from './subscriptions'

/** The plans and products that trainers sell, and their payment. */
export const payments = {
  indexes: {
    addons: { fields: ['professionalId'] },
    orders: { unique: ['openFor'], fields: ['state', 'accountId'] },
  },
  methods: {
    ...connectingMethods,
    ...figureMethods,
    ...planMethods,
    ...productMethods,
    ...couponMethods,
    ...offerMethods,
    ...subscriptionMethods,
    ...checkoutMethods,
  },
  publications: productPublications,
  jobs: { sweepOrders, putOffCharges, followUntold, followAccounts },
  routes: { 'POST /api/stripe': hearEvent },
} satisfies Area
