import { endingAll } from '@/common/store'
import { upsertChatMessages } from '@/making/chat/storage'
import { startGpuFitNotices } from '@/making/generation'
import { runRegistry } from '@/making/runs'
import { globalToast } from '@/ui/shell/toast'

/** One that was killed is back within seconds, and nobody needs to know. */
const COMES_BACK_MS = 8000

/** Tells when the application's own account backend is gone for good. */
function followAccountBackend(): () => void {
  const { zqapi } = globalThis.desktopApi ?? {}
  if (!zqapi) return () => {}
  let timer: ReturnType<typeof setTimeout> | undefined
  const look = async () => {
    const { running, starting, error } = await zqapi.status()
    if (running || starting || !error) return
    globalToast.warning(
      `Der Konto-Dienst läuft nicht: Der Assistent kann Änderungen nicht vorab prüfen. Starte Zerquill neu.`,
    )
    console.warn('[zqapi]', error)
  }
  const soon = () => {
    clearTimeout(timer)
    timer = setTimeout(() => void look().catch(() => {}), COMES_BACK_MS)
  }
  soon()
  const stopListening = zqapi.onStatusEvent(soon)
  return () => {
    clearTimeout(timer)
    stopListening()
  }
}

/** Tells the user, wherever they are, what the services behind the editor have to say. */
export const startBackendNotices = (): (() => void) =>
  endingAll(
    followAccountBackend(),
    startGpuFitNotices({
      runs: runRegistry.getSnapshot,
      noteToRun: runRegistry.noteToRun,
      addToChat: (chatId, message, reason) => upsertChatMessages(chatId, [message], reason),
      toast: globalToast.warning,
    }),
  )
