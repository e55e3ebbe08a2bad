import { useEffect, useEffectEvent, useState } from 'react'
import { mayFail } from '@/common/basics'
import { endingAll } from '@/common/store'
import { MISSING_MODEL, serverChanges, silentModel } from '@/making/model'
import { type BackendStatusReport, probeBackends } from '@/ui/ai/backends'
import { listen } from '@/ui/shell/kit'

/** Runs at once and whenever the user comes back, as long as the chat is in view. */
function useWhenInView(isActive: boolean, work: (isBack: boolean, left: AbortSignal) => void) {
  const workNow = useEffectEvent(work)
  useEffect(() => {
    if (!isActive) return
    const left = new AbortController()
    const run = (isBack: boolean) => workNow(isBack, left.signal)
    const onBack = () => document.visibilityState === 'visible' && run(true)
    run(false)
    return endingAll(
      () => left.abort(),
      serverChanges.subscribe(() => run(true)),
      listen(window, { focus: onBack, visibilitychange: onBack }),
    )
  }, [isActive])
}

/** Whether the services behind the Pro mode answer. */
export function useBackendStatus(isActive: boolean) {
  const [report, setReport] = useState<BackendStatusReport | null>(null)
  const [isLoading, setLoading] = useState(true)
  useWhenInView(isActive, async (force, left) => {
    setLoading(true)
    await mayFail('[AIChatSection] probeBackends failed:', async () => {
      const next = await probeBackends({ force })
      if (!left.aborted) setReport(next)
    })
    if (!left.aborted) setLoading(false)
  })
  return { report, isLoading }
}

/** What is missing for answers, in one sentence; null when a model is there. */
export function useMissingModel(isActive: boolean): string | null {
  const [missing, setMissing] = useState<string | null>(null)
  useWhenInView(isActive, async (_, left) => {
    const health = await globalThis.desktopApi?.qwen?.health().catch(() => null)
    if (!health || left.aborted) return
    // A server that answers at all may have no page for its health.
    if (health.ok || 'status' in health) return setMissing(null)
    setMissing(health.base_url ? silentModel(health.base_url) : MISSING_MODEL)
  })
  return missing
}
