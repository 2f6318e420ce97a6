import { computed, onBeforeUnmount, ref } from 'vue'
import type { DialogId } from '@/client/platform/dialogs/dialogIds'
import { openDialog } from '@/client/platform/dialogs/dialogs'
import type { Document } from '@/collections/types'

/** The dialog of one item of a collection, or of a new one. */
export function itemDialog<Item extends Document>(dialog: DialogId, collection: { get(id: string): Item | undefined }) {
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

    /** For the component of the dialog, which shows an item on after it was deleted elsewhere. */
    use() {
      const item = computed<Item | undefined>((last) =>
        collection.get(opened.value) ?? (last && last._id === opened.value ? last : undefined))

      const forget = () => (opened.value = '')
      onBeforeUnmount(forget)
      return { item, name, forget }
    },
  }
}
