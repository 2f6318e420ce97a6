import { onMounted } from 'vue'

/** Starts a side menu as a narrow column with labels under the icons. The body keeps these classes after the menu. */
export function initSidebar(): void {
  onMounted(() => document.body.classList.add('aside-collapsed', 'aside-collapsed-text'))
}
