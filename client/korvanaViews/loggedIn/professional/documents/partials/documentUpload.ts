import { onScopeDispose, ref } from 'vue'
import { Documents } from '@/client/modules/Documents'

type Meta = Parameters<typeof Documents.upload>[1]

/** Uploads the file of a new document. If saving the document fails, a retry does not upload the file again. */
export function useDocumentUpload() {
  /** The progress of the current upload. Undefined if there is none. */
  const percent = ref<number>()
  const arrived = new WeakMap<File, string>()
  let isLeft = false
  onScopeDispose(() => (isLeft = true))

  /** Returns the file's id. Undefined if the upload has failed, which the user is told, or if the screen was left. */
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
