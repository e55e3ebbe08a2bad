import { inWords } from '@/common/reasons'
import type { HandlerResult } from '@/common/results'
import { copyToClipboard } from '@/ui/shell/kit'
import { injectToastStyles, showToast, type ToastAction } from './showToast'

const failures = new Map<string, ReturnType<typeof showToast>>()

/** Short messages at the bottom right, for any module of the page. */
export const globalToast = {
  error: (message: string, duration = 8000) => showToast(message, 'error', duration),
  /** Stays until the user closes it, or what failed has worked after all. */
  persistentError(message: string, about: string) {
    failures.set(about, showToast(message, 'error', 0))
  },
  hasWorked: (about: string) => failures.get(about)?.close(),
  /** With a button for what helps, where the page has it. */
  warning: (message: string, duration = 6000, action?: ToastAction) =>
    showToast(message, 'warning', duration, action),
  success: (message: string, duration = 3000) => showToast(message, 'success', duration),
  info: (message: string, duration = 5000, action?: ToastAction) =>
    showToast(message, 'info', duration, action),
}

/** Says how far work is that goes on beside all else, with the way to stop it. */
export function tellWork(words: string, stop: () => void) {
  const shown = globalToast.info(words, 0, { label: 'Abbrechen', run: stop })
  return {
    onProgress: (percent: number) => shown?.say(`${words} ${Math.round(percent)} %`),
    close: () => shown?.close(),
  }
}

/** What this computer was asked for is seen outside of the page; what it can't do is told here. */
export async function tellRefusal(asked?: Promise<HandlerResult>) {
  const answer = await asked
  if (answer && !answer.success) globalToast.error(inWords(answer.error))
}

export async function copyAndTell(text: string, told: string) {
  if (await copyToClipboard(text)) globalToast.success(told)
  else globalToast.error('Das konnte nicht kopiert werden. Versuche es noch einmal.')
}

injectToastStyles()
