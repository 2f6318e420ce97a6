import { computed, onBeforeUnmount, ref } from 'vue'
import type { DialogId } from '@/client/platform/dialogs/dialogIds'
import { openDialog } from '@/client/platform/dialogs/dialogs'
import type { Document } from '@/collections/types'

/** Returns the functions of the dialog for an item of a collection, or for a new one. Screens call `open`. */
export function itemDialog<Item extends Document>(dialog: DialogId, collection: { get(id: string): Item | undefined }) {
  /** "new", the id of an item in the cache, or nothing while the dialog is closed. */
  const opened = ref('')
  /** The name of a new item: the text that was searched for in vain. */
  const name = ref('')

  return {
    open(id = 'new', nameOfNew = ''): Promise<void> {
      opened.value = id
      name.value = nameOfNew
      return openDialog(dialog)
    },

    /** Called by the component of the dialog. It keeps showing an item that is deleted elsewhere. */
    use() {
      const item = computed<Item | undefined>((last) =>
        collection.get(opened.value) ?? (last && last._id === opened.value ? last : undefined))

      const forget = () => (opened.value = '')
      onBeforeUnmount(forget)
      return { item, name, forget }
    },
  }
}
