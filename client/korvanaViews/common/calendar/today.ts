import { computed, readonly, ref, watch } from 'vue'
import type { Unsaved } from '@/client/platform/drafts/unsaved'
import { eachMinute } from '@/client/platform/eachMinute'
import { now } from '@/collections/types'
import { wholeDay } from './days'

/** The device's time, updated each minute, since pages stay open for days. */
const clock = ref(now())
eachMinute(() => (clock.value = now()))

export const currentTime = readonly(clock)
/** The device's midnight of today. */
export const today = computed(() => wholeDay(clock.value).start)

/** Resets a form at midnight if nothing was entered, so that it begins with the new day. */
export const resetAtMidnight = (draft: Pick<Unsaved, 'isChanged' | 'discard'>) =>
  watch(today, () => draft.isChanged() || draft.discard())
