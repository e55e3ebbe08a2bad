import { messageOf } from '@/common/basics'
import type { LipsEngine } from '../deps'

/** The engine that lets a mouth follow a recording; null outside of the application. */
export function lipsEngine(): LipsEngine | null {
  const api = globalThis.desktopApi?.lipsync
  if (!api) return null
  const failed = (error: unknown) => ({ ok: false as const, error: messageOf(error) })
  return {
    async probe() {
      const answer = (await api.probe().catch(failed)) as Record<string, unknown>
      const reason = String(answer.reason ?? answer.error ?? 'nicht verfügbar')
      return { ready: answer.ready === true, installable: answer.installable === true, reason }
    },
    async install(onProgress) {
      const forget = api.onProgress(({ phase, label, fraction }) => {
        if (phase !== 'log')
          onProgress({ label: String(label ?? ''), fraction: typeof fraction === 'number' ? fraction : null })
      })
      const answer = await api.install().finally(forget)
      if (!answer.ok)
        throw new Error(String(answer.error || 'Lippensynchronisation konnte nicht eingerichtet werden.'))
    },
    async sync(videoPath, audioPath) {
      const answer = await api.sync({ videoPath, audioPath })
      if (!answer.ok || !answer.path)
        throw new Error(String((!answer.ok && answer.error) || 'Lippensynchronisation fehlgeschlagen.'))
      const { path, framesWithFace, seconds } = answer
      return {
        path: String(path),
        framesWithFace: Number(framesWithFace ?? 0),
        seconds: Number(seconds ?? 0),
      }
    },
    unload: () => api.unload().catch(failed),
  }
}
