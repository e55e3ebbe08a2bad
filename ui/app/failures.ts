import { globalToast } from '@/ui/shell/toast'

/** Shows the user what nobody handled, and lets the page go on. */
export function reportFailures(): void {
  const show = (text: string) => {
    if (text) globalToast.error(text)
  }
  addEventListener('unhandledrejection', ({ reason }) => show(reason?.message || String(reason ?? '')))
  addEventListener('error', ({ message }) => {
    // The browser's own notice that a watched element changed again; nothing has failed.
    if (!message?.startsWith('ResizeObserver loop')) show(message ?? '')
  })
}
