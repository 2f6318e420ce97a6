import { toast, toastError } from '@/client/platform/dialogs/toasts'

/** Browsers let no page copy that came over an open line. */
export const canCopy = (): boolean => !!navigator.clipboard

export const copyLink = (link: string): Promise<void> =>
  navigator.clipboard.writeText(link).then(() => toast('Link copiado', { kind: 'success' }), toastError)
