import { onScopeDispose, ref } from 'vue'
import { Documents } from '@/client/modules/Documents'

type Meta = Parameters<typeof Documents.upload>[1]

/** Sends the file of a new document. One that has arrived is not sent again when its entry has to be tried anew. */
export function useDocumentUpload() {
  /** While a file is on its way. */
  const percent = ref<number>()
  const arrived = new WeakMap<File, string>()
  let isLeft = false
  onScopeDispose(() => (isLeft = true))

  /** Gives the id of the file; nothing when it failed, which has been told, or when the screen was left meanwhile. */
  async function upload(file: File, meta: Meta): Promise<string | undefined> {
    percent.value = 0
    const onProgress = (now: number) => (percent.value = now)
    const id = arrived.get(file) ?? await Documents.uploadOrTell(file, meta, { onProgress })
    percent.value = undefined
    if (id) arrived.set(file, id)
    return isLeft ? undefined : id
  }

  return { percent, upload }
}
