import { computed, ref, watch } from 'vue'
import { useRoute, useRouter } from 'vue-router'

/** Returns the current tab, out of those in `panes`. It is part of the address, so that links and reloads open it. */
export function useSection(panes: () => string[], aliases: Record<string, string> = {}) {
  const route = useRoute()
  const router = useRouter()
  const named = ref('')
  watch(() => route.query.section, (section) => (named.value = String(section)), { immediate: true })

  return computed({
    get: () => panes().find((pane) => pane === named.value || pane === aliases[named.value]) ?? panes()[0] ?? '',
    set(section) {
      named.value = section
      void router.replace({ query: { section } })
    },
  })
}
