/*
 * A vertical slider for a volume in percent, moved by pointer or by keys. It is controlled: the
 * position comes from `value`, and each change goes out through onChange for the owner to store.
 * Pointer drags run inside an EditTransaction that followPointer carries on after the press, while
 * a key press calls onChange directly.
 */
import type { KeyboardEvent, PointerEvent } from 'react'
import { clamp } from '@/common/basics'
import { useEditor } from '@/ui/editor/state'
import { EditTransaction, followPointer } from '@/ui/editor/timeline'

interface VolumeFaderProps {
  /** Percent. */
  value: number
  onChange: (value: number) => void
  min?: number
  max?: number
  label?: string
  name: string
}

/**
 * Keys missing here fall through in `step` and keep their usual effect.
 */
const KEY_STEPS: Readonly<Record<string, number>> = { ArrowUp: 1, ArrowDown: -1, PageUp: 10, PageDown: -10 }

export function VolumeFader({ value, onChange, min = 0, max = 150, label, name }: VolumeFaderProps) {
  const editor = useEditor()
  // Serves as the height of the filled bar and as the position of the knob, so the two meet. With
  // the default range, 75 gives 50%.
  const height = `${clamp(((value - min) / (max - min)) * 100, 0, 100)}%`
  const press = (event: PointerEvent<HTMLDivElement>) => {
    // Other mouse buttons must not move the volume.
    if (event.button !== 0) return
    // Measured once for the whole drag; each later move is placed against this box.
    const box = event.currentTarget.getBoundingClientRect()
    const edits = new EditTransaction(editor)
    // The drag keeps its own last value, as `value` in this closure stays at what it was when the
    // pointer went down.
    let last = value
    const move = ({ clientY }: Pick<PointerEvent, 'clientY'>) => {
      // Screen y grows downwards, so the share is turned round. In a box 80 pixels high, 20 pixels
      // from the top give 0.75, which is 112.5 and rounds to 113 percent.
      const share = 1 - clamp((clientY - box.top) / box.height, 0, 1)
      const next = Math.round(min + share * (max - min))
      // A press on the present value begins no edit.
      if (next === last) return
      // Begun before the change goes out, so that the change falls within the transaction.
      edits.begin()
      onChange((last = next))
    }
    // The knob jumps to the pressed spot without waiting for a movement.
    move(event)
    followPointer(event, { edits, move, movesAtOnce: true })
  }
  const step = (event: KeyboardEvent) => {
    const by = KEY_STEPS[event.key]
    if (!by) return
    // Arrow and page keys would otherwise scroll the panel as well.
    event.preventDefault()
    onChange(clamp(value + by, min, max))
  }
  return (
    <div className="flex flex-col items-center gap-1 text-[10px]">
      <span className="tabular-nums">{value}%</span>
      <div
        role="slider"
        aria-orientation="vertical"
        aria-label={name}
        aria-valuemin={min}
        aria-valuemax={max}
        aria-valuenow={value}
        tabIndex={0}
        onPointerDown={press}
        onKeyDown={step}
        className="relative h-20 w-5 cursor-ns-resize touch-none"
      >
        <span className="absolute inset-y-0 left-1/2 w-1 -translate-x-1/2 rounded-full bg-text/15" />
        <span
          className="absolute bottom-0 left-1/2 w-1 -translate-x-1/2 rounded-full bg-accent"
          style={{ height }}
        />
        <span
          className="absolute left-1/2 h-2.5 w-5 -translate-x-1/2 translate-y-1/2 rounded-sm bg-text"
          style={{ bottom: height }}
        />
      </div>
      {label && <span className="text-muted">{label}</span>}
    </div>
  )
}
