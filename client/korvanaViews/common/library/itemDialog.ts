import { computed, onBeforeUnmount, ref, watch } from 'vue'
import type { DialogId } from '@/client/platform/dialogs/dialogIds'
import { closeDialog, openDialog } from '@/client/platform/dialogs/dialogs'

/** The dialog of one item of a collection, or of a new one. */
export function itemDialog<Item>(dialog: DialogId, collection: { get(id: string): Item | undefined }) {
  /** "new", an item that the page has, or nothing while the dialog is closed. */
  const opened = ref('')
  /** That of a new one: what was looked for in vain. */
  const name = ref('')

  return {
    open(id = 'new', nameOfNew = ''): Promise<void> {
      opened.value = id
      name.value = nameOfNew
      return openDialog(dialog)
    },

    /** For the component of the dialog, which closes once its item is gone. */
    use() {
      const item = computed(() => collection.get(opened.value))
      const isGone = computed(() => !item.value && opened.value !== 'new' && opened.value !== '')
      // Once the form has heard of it, and can say so.
      watch(isGone, (now) => now && closeDialog(dialog), { flush: 'post' })

      const forget = () => (opened.value = '')
      onBeforeUnmount(forget)
      return { item, name, forget }
    },
  }
}
