import { refreshLocalAvailability } from '@/making/generation'

/** Has the generation server of this machine running, where it can be started. */
export async function startLocalServer(notice: (text: string) => void): Promise<void> {
  const { ok, code } = await refreshLocalAvailability({ force: true })
  const comfy = globalThis.desktopApi?.comfy
  if (ok || code !== 'unreachable' || !comfy) return
  const status = await comfy.status().catch(() => null)
  if (status?.installed === false || status?.error) return
  notice('ComfyUI läuft nicht — wird gestartet…')
  await comfy.start().catch(() => {})
  await refreshLocalAvailability({ force: true })
}
