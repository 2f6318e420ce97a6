import { computed, readonly, ref, watch } from 'vue'
import type { Unsaved } from '@/client/platform/drafts/unsaved'
import { eachMinute } from '@/client/platform/eachMinute'
import { now } from '@/collections/types'
import { wholeDay } from './days'

/** The device's clock, to the minute: pages stay open for days. */
const clock = ref(now())
eachMinute(() => (clock.value = now()))

export const currentTime = readonly(clock)
/** The device's midnight of today. */
export const today = computed(() => wholeDay(clock.value).start)

/** For a form that begins with the present day: while nothing has been entered, it does so again after midnight. */
export const renewDaily = (draft: Pick<Unsaved, 'isChanged' | 'discard'>) =>
  watch(today, () => draft.isChanged() || draft.discard())
