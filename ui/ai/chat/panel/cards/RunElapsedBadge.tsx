import { elapsedOf, type Timing } from '@/making/chat/messages'
import { formatElapsed, useSecondTicker } from '@/ui/shell/kit'

/** How long a step or a run took, or takes already. */
export function RunElapsedBadge({ message, running }: { message: Timing; running: boolean }) {
  useSecondTicker(running)
  const elapsed = elapsedOf(message)
  if (elapsed === null) return null
  const { gpuMean } = message
  const gpu = Number.isFinite(gpuMean) ? ` · GPU ⌀ ${gpuMean} %` : ''
  return (
    <span className="shrink-0 font-mono text-xs text-muted tabular-nums">
      {running ? `seit ${formatElapsed(elapsed)}` : `${formatElapsed(elapsed)}${gpu}`}
    </span>
  )
}
