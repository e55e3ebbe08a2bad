/*
 * Draws the undo history as a list, one row per entry with its label, its age and a dot on a
 * connecting line. The stack and the current index come from the editor view, and a click hands
 * the row's index to `jumpToHistory`. The panel keeps no position of its own: rows are marked
 * current or future by flags on the entries, so they follow whatever changes the view.
 */
import { memo, useEffect, useRef } from 'react'
import type { HistoryEntry } from '@/common/editing'
import { useEditor, useEditorView } from '@/ui/editor/state'
import { cx, EmptyState, PlainButton } from '@/ui/shell/kit'
import { HistoryButtons } from '../topbar/HistoryButtons'

const MINUTE = 60
const HOUR = 60 * MINUTE
const DAY = 24 * HOUR

/** How long ago a moment was, for people. */
function formatRelativeTime(timestamp: number, now = Date.now()): string {
  // A timestamp a little ahead of the clock gives a negative number and still reads "Jetzt". Units
  // are rounded down: 5400 seconds are 1.5 hours and read "vor 1 Std.".
  const seconds = (now - timestamp) / 1000
  if (seconds < 1) return 'Jetzt'
  if (seconds < MINUTE) return `vor ${Math.floor(seconds)}s`
  if (seconds < HOUR) return `vor ${Math.floor(seconds / MINUTE)} Min.`
  if (seconds < DAY) return `vor ${Math.floor(seconds / HOUR)} Std.`
  return new Date(timestamp).toLocaleTimeString('de-DE', { hour: '2-digit', minute: '2-digit' })
}

/**
 * Steps already done get a filled dot, undone ones a hollow one. The current step is tested first,
 * so its accent wins over both.
 */
const dotClass = ({ isCurrent, isFuture }: HistoryEntry) => {
  if (isCurrent) return 'border-accent bg-accent'
  return isFuture ? 'border-muted' : 'border-muted bg-muted'
}

/**
 * Rows out of sight skip layout and painting through `content-visibility`. The 40px stand in for
 * the height of a row that has not been drawn yet, so a long list still has a sensible scroll
 * height.
 */
const Step = memo(function Step({ entry, onJump }: { entry: HistoryEntry; onJump: () => void }) {
  const row = useRef<HTMLButtonElement>(null)
  // Runs on mounting too, so the list opens at the present step. With `nearest` nothing scrolls
  // while the row is in full view.
  useEffect(() => {
    if (entry.isCurrent) row.current?.scrollIntoView({ block: 'nearest' })
  }, [entry.isCurrent])
  return (
    <li className="group/step relative [contain-intrinsic-size:auto_40px] [content-visibility:auto]">
      <span className="absolute top-5 bottom-[-12px] left-[15px] w-px bg-line group-last/step:hidden" />
      <span className={cx('absolute top-3.5 left-3 size-[7px] rounded-full border', dotClass(entry))} />
      <PlainButton
        ref={row}
        title={entry.actionLabel}
        aria-current={entry.isCurrent ? 'step' : undefined}
        onClick={onJump}
        className={cx(
          'block w-full rounded-md py-2 pr-2 pl-7 text-left text-xs -outline-offset-2 hover:bg-text/5',
          entry.isCurrent && 'bg-accent/15',
          entry.isFuture && 'opacity-45',
        )}
      >
        <span className="block break-words">{entry.actionLabel}</span>
        <span className="text-[11px] text-muted">{formatRelativeTime(entry.timestamp)}</span>
      </PlainButton>
    </li>
  )
})

/** The named steps of the work; a click goes back or forth to one. */
export const HistoryPanel = memo(function HistoryPanel() {
  const { jumpToHistory } = useEditor()
  const steps = useEditorView((view) => view.historyStack)
  const current = useEditorView((view) => view.currentHistoryIndex)
  // The index counts from zero, the header from one: index 2 of 5 entries reads "3 / 5".
  return (
    <div className="flex h-full flex-col">
      <div className="flex h-9 shrink-0 items-center gap-1 border-line border-b px-3">
        <span className="flex-1 font-mono text-[11px] text-muted">
          {steps.length > 0 ? `${current + 1} / ${steps.length}` : '—'}
        </span>
        <HistoryButtons size="xs" redoName="Wiederherstellen" />
      </div>
      {steps.length === 0 ? (
        <EmptyState icon="history" message="Kein Verlauf">
          <p className="mt-1 text-xs">Änderungen werden hier aufgezeichnet</p>
        </EmptyState>
      ) : (
        <ol className="clear-of-runs min-h-0 flex-1 overflow-y-auto p-1">
          {steps.map((entry, index) => (
            <Step key={`${entry.timestamp}${index}`} entry={entry} onJump={() => jumpToHistory(index)} />
          ))}
        </ol>
      )}
    </div>
  )
})
