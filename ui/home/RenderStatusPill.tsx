/*
 * Sums up the renders of the editing backend in one clickable pill. The entries are reduced to a
 * single status, with running work before finished videos and those before failures, and the pill
 * draws that status or nothing at all.
 */
import { counted } from '@/common/basics'
import type { HomeProjectEntry } from '@/ui/projects'
import { Icon, PlainButton } from '@/ui/shell/kit'

/** The one thing that is worth saying of all renders; null when there is none. */
function renderStatus(entries: readonly HomeProjectEntry[]) {
  // Entries without an ai state match no status and so count nowhere.
  const of = (status: string) => entries.filter(({ ai }) => ai?.status === status)
  const working = of('processing')
  if (working.length > 0) {
    const sum = working.reduce((all, { ai }) => all + ai!.progress, 0)
    // Progress is a fraction, and the mean is turned into percent: 0.5 and 0.25 give 100 × 0.75 /
    // 2 = 37.5, shown as 38.
    const percent = Math.round((100 * sum) / working.length)
    const what = working.length === 1 ? 'Rendert' : `${working.length} Renders`
    const title = working.map(({ name }) => name).join('\n')
    return { icon: 'movie', text: `${what} · ${percent}%`, title, percent }
  }
  const [ready, failed] = [of('ready').length, of('failed').length]
  // With two videos ready and one failed, only the two are mentioned; failures show once nothing
  // is running or ready.
  if (ready > 0) return { icon: 'check_circle', text: counted(ready, 'Video fertig', 'Videos fertig') }
  return failed > 0
    ? { icon: 'error', text: counted(failed, 'Render fehlgeschlagen', 'Renders fehlgeschlagen') }
    : null
}

interface RenderStatusPillProps {
  placeholders: readonly HomeProjectEntry[]
  onOpen: () => void
}

/** How far the editing backend is; a click shows its projects. */
export function RenderStatusPill({ placeholders, onOpen }: RenderStatusPillProps) {
  const status = renderStatus(placeholders)
  if (!status) return null
  // Only running work has a title and a percent, so the other states get no bar. The bar's width
  // is held between 2 and 100, which leaves a sliver visible at 0 percent.
  const { icon, text, title, percent } = status
  return (
    <PlainButton
      title={title}
      aria-live="polite"
      onClick={onOpen}
      className="relative flex h-9 shrink-0 items-center gap-2 overflow-hidden rounded-full border border-line px-3 text-xs font-medium text-muted tabular-nums hover:text-text"
    >
      <Icon name={icon} size={16} />
      {text}
      {percent !== undefined && (
        <span
          className="absolute bottom-0 left-0 h-0.5 bg-accent"
          style={{ width: `${Math.min(100, Math.max(2, percent))}%` }}
        />
      )}
    </PlainButton>
  )
}
