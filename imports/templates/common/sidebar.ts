import { onMounted } from 'vue'

/** A side menu starts as a narrow column with its labels under the icons. The body keeps that look when it is gone. */
export function initSidebar(): void {
  onMounted(() => document.body.classList.add('aside-collapsed', 'aside-collapsed-text'))
}
