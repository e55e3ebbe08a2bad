import { Icon } from '@/ui/shell/kit'
import type { VideoChoice } from './videoChoice'

/** Which model makes the film, why, and what that takes; or what keeps it from working. */
export function VideoChoiceNote({ choice: { engine, reasons, rejected } }: { choice: VideoChoice }) {
  const passed = rejected.map(({ name, why }) => `${name}: ${why}`)
  if (reasons.length === 0) {
    const whys = [...new Set(rejected.map(({ why }) => why))].join(', ')
    return (
      <p role="status" title={passed.join('\n')} className="flex gap-1.5 px-1 text-warning text-xs">
        <Icon name="warning" size={14} className="mt-px shrink-0" />
        <span>{passed.length === 1 ? passed[0] : `Kein Modell ist bereit: ${whys}`}</span>
      </p>
    )
  }
  return (
    <p role="status" className="px-1 text-muted text-xs" title={passed.join('\n') || undefined}>
      <span className="text-text">{engine!.name}</span> · {reasons.join(' · ')}
    </p>
  )
}
