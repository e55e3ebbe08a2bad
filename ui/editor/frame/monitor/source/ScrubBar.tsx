/*
 * Shows a medium's length as a bar and seeks in it while the pointer is held. Pointer positions go
 * to the transport as times, and the playhead is drawn from the time the transport's view reports,
 * so it follows the transport and not the pointer.
 */
import type { SourceMarks } from '@/common/project'
import { formatTimecode } from '@/common/time'
import { useStoreSelector } from '@/ui/editor/state'
import { holdPointer, type Spot } from '@/ui/shell/kit'
import type { SourceTransport } from './transport'

export interface SourceScrubBarProps {
  transport: SourceTransport
  duration: number
  marks: SourceMarks
}

/** The medium's whole length, with the marked range and the playhead. */
export function SourceScrubBar({ transport, duration, marks }: SourceScrubBarProps) {
  const time = useStoreSelector(transport.view, (view) => view.time)
  // A length of 1 replaces a missing one, so no division by zero reaches the styles.
  const length = duration > 0 ? duration : 1
  // Times outside the medium stick to the edges: 12 of 10 seconds gives 100%.
  const percent = (seconds: number) => `${Math.min(100, Math.max(0, (seconds / length) * 100))}%`

  return (
    <div
      role="slider"
      tabIndex={0}
      // The keys of its monitor move it.
      data-steps-film
      aria-label="Position in der Quelle"
      aria-valuemin={0}
      aria-valuemax={length}
      aria-valuenow={time}
      aria-valuetext={formatTimecode(time, transport.fps)}
      title="Ziehen zum Scrubben"
      className="relative h-5 shrink-0 cursor-ew-resize touch-none bg-surface-2 -outline-offset-2"
      onPointerDown={(event) => {
        if (event.button !== 0) return
        // The box is measured once per press and serves the whole drag. With left 100, width 400
        // and 60 seconds, a pointer at 300 seeks to 30. Beyond the edges the result is below 0 or
        // above the length and is passed on as it is.
        const { left, width } = event.currentTarget.getBoundingClientRect()
        const seek = ({ clientX }: Spot) => width > 0 && transport.seek(((clientX - left) / width) * length)
        seek(event)
        holdPointer(event, seek)
      }}
    >
      {(marks.in != null || marks.out != null) && (
        <div
          className="absolute inset-y-0 border-accent border-x-2 bg-accent/25"
          style={{
            left: percent(marks.in ?? 0),
            right: `calc(100% - ${percent(marks.out ?? length)})`,
          }}
        />
      )}
      <div className="absolute inset-y-0 w-px bg-text" style={{ left: percent(time) }} />
    </div>
  )
}
