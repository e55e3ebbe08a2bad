import { attempt } from '@/common/basics'

const EVERY_MS = 500

declare global {
  /** What the page did last, for the crash record. */
  var __zrq_lastRendererAction: string | undefined
}

/** Tells the host that the page lives and what it is at. */
export function startHeartbeat(): void {
  globalThis.__zrq_lastRendererAction = 'boot'
  const heartbeat = globalThis.desktopApi?.diagAPI?.heartbeat
  if (!heartbeat) return
  const beat = () => {
    // The next one comes soon.
    attempt(() => heartbeat(globalThis.__zrq_lastRendererAction || 'idle'))
  }
  beat()
  setInterval(beat, EVERY_MS)
}
