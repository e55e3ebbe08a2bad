/*
 * Edits the colour stops of a gradient on a bar with handles, plus fields for the chosen stop. The
 * stops are read from the value on each render and go back as text through onChange; only the
 * index of the chosen stop is kept here. A change carries the key of a step from beginGesture, and
 * that step has to be ended. Single edits begin and end theirs in report, while drags and the
 * colour chooser keep one open over many changes.
 */
import { type KeyboardEvent, type PointerEvent, useEffect, useRef, useState } from 'react'
import { clamp01 } from '@/common/basics'
import { ColorSwatchRow } from '@/ui/editor/kit'
import { cx, IconButton, InlineNumberField } from '@/ui/shell/kit'
import { trackPointerDrag } from '../../work'
import { changeStop, gradientCss, readStops, removeStop, type Stops, stopAt, writeStops } from './stops'

interface Step {
  readonly key: string
  end(): void
}

interface GradientStopsEditorProps {
  /** Stops as a shape stores them. */
  value: string
  onChange: (text: string, coalesceKey: string) => void
  beginGesture: (kind: string) => Step
  disabled?: boolean
}

/** Dragged this far from the bar, a stop falls off. */
const OFF_BAR = 28
const CHECKERS =
  'repeating-conic-gradient(var(--color-surface-3) 0 25%, var(--color-muted) 0 50%) 0 0 / 8px 8px'

export function GradientStopsEditor({
  value,
  onChange,
  beginGesture,
  disabled = false,
}: GradientStopsEditorProps) {
  const bar = useRef<HTMLDivElement>(null)
  const chooser = useRef<HTMLInputElement>(null)
  const picking = useRef<Step | null>(null)
  const stops = readStops(value)
  const [chosen, setChosen] = useState(0)
  // The list can shrink below the chosen index: with index 2 chosen and two stops left, this gives
  // 1. An empty list gives -1, so there is no stop and the fields are not shown.
  const active = Math.min(chosen, stops.length - 1)
  const stop = stops[active]

  const report = (kind: string, next: Stops) => {
    // The same list coming back means there is nothing to change, so no empty step is begun.
    if (next === stops) return
    const step = beginGesture(kind)
    onChange(writeStops(next), step.key)
    step.end()
  }
  // Clearing the reference lets this run twice, on a swatch click and on blur, without ending a
  // step twice.
  const stopPicking = () => {
    picking.current?.end()
    picking.current = null
  }
  // Ends a step that is still open when the editor goes away, as the blur may not come then.
  useEffect(() => () => picking.current?.end(), [])

  const offsetOf = ({ clientX }: { clientX: number }) => {
    // With the bar at 100 and 200 wide, a pointer at 150 gives 0.25; beyond the ends it gives 0 or
    // 1.
    const { left, width } = bar.current!.getBoundingClientRect()
    return clamp01((clientX - left) / width)
  }
  // Changes are worked out from the stops at the start of the drag, not from the latest value. The
  // index therefore stays right, and a stop pulled off the bar comes back when the pointer
  // returns.
  const drag = (index: number, from: Stops, step: Step | null) => {
    let gesture = step
    trackPointerDrag(
      (event) => {
        const { top, bottom } = bar.current!.getBoundingClientRect()
        // For a bar from 200 to 220 the stop is off above 172 and below 248.
        const isOff = event.clientY < top - OFF_BAR || event.clientY > bottom + OFF_BAR
        // Begun with the first movement, so merely clicking a stop to choose it leaves no step
        // behind.
        gesture ??= beginGesture('stop-drag')
        const next = isOff ? removeStop(from, index) : changeStop(from, index, { offset: offsetOf(event) })
        onChange(writeStops(next), gesture.key)
      },
      () => gesture?.end(),
    )
  }
  const pressBar = (event: PointerEvent) => {
    if (disabled || event.button !== 0) return
    event.preventDefault()
    // The new stop goes to the end whatever its offset, so the other indexes hold and its own is
    // the last.
    const next = [...stops, stopAt(stops, offsetOf(event))]
    const step = beginGesture('stop-add')
    onChange(writeStops(next), step.key)
    setChosen(next.length - 1)
    // What was just added can be put in place at once, in the same step.
    drag(next.length - 1, next, step)
  }
  const pressStop = (index: number) => (event: PointerEvent) => {
    // Otherwise the press would reach the bar and add another stop there.
    event.stopPropagation()
    if (disabled || event.button !== 0) return
    setChosen(index)
    drag(index, stops, null)
  }
  const remove = () => report('stop-remove', removeStop(stops, active))
  const press = (event: KeyboardEvent) => {
    const step = { ArrowLeft: -1, ArrowRight: 1 }[event.key]
    const isRemoval = event.key === 'Delete' || event.key === 'Backspace'
    if (!step && !isRemoval) return
    event.preventDefault()
    // Keeps handlers further up from acting on the same arrow or Delete key.
    event.stopPropagation()
    if (isRemoval) return remove()
    // Moves by 1%, or 10% with Shift. The rounding to four places below removes floating point
    // noise, as in 0.2 + 0.1 = 0.30000000000000004.
    const by = step! * (event.shiftKey ? 0.1 : 0.01)
    report('stop-key', changeStop(stops, active, { offset: Number((stop!.offset + by).toFixed(4)) }))
  }

  return (
    <fieldset disabled={disabled} className="flex min-w-0 flex-col gap-1 disabled:opacity-40">
      <div
        ref={bar}
        onPointerDown={pressBar}
        className="relative mx-1.5 mb-2 h-5 cursor-copy touch-none rounded"
        style={{ background: `${gradientCss(stops)}, ${CHECKERS}` }}
      >
        {stops.map(({ offset, color }, index) => (
          <button
            key={index}
            type="button"
            aria-label={`Farbunterbrechung ${index + 1}`}
            aria-pressed={index === active}
            onPointerDown={pressStop(index)}
            onFocus={() => setChosen(index)}
            onKeyDown={press}
            className={cx(
              'absolute top-2 size-4 -translate-x-1/2 cursor-ew-resize touch-none rounded-full border-2 shadow',
              index === active ? 'z-10 border-accent' : 'border-text',
            )}
            style={{ left: `${offset * 100}%`, background: color }}
          />
        ))}
      </div>
      {stop && (
        <>
          <div className="flex h-8 items-center gap-2 text-muted text-xs">
            <span className="flex-1">Position</span>
            <InlineNumberField
              value={stop.offset * 100}
              unit="%"
              min={0}
              max={100}
              step={0.1}
              ariaLabel="Position"
              onChange={(percent) =>
                report('stop-offset', changeStop(stops, active, { offset: percent / 100 }))
              }
            />
            <IconButton
              icon="delete"
              size="xs"
              iconSize={16}
              title="Farbunterbrechung entfernen"
              disabled={stops.length < 2}
              onClick={remove}
            />
          </div>
          <ColorSwatchRow
            label="Farbe"
            color={stop.color}
            opacity={stop.opacity}
            onColorChange={(color) => report('stop-color', changeStop(stops, active, { color }))}
            onOpacityChange={(opacity) => report('stop-opacity', changeStop(stops, active, { opacity }))}
            onSwatchClick={() => {
              // Ends the step of an earlier visit first, so that colours picked from now on form
              // their own.
              stopPicking()
              chooser.current?.click()
            }}
          >
            <input
              ref={chooser}
              type="color"
              tabIndex={-1}
              aria-hidden="true"
              value={stop.color}
              onChange={(event) => {
                // The first colour begins the step and later ones reuse its key, until the blur
                // ends it.
                picking.current ??= beginGesture('stop-picker')
                onChange(
                  writeStops(changeStop(stops, active, { color: event.target.value })),
                  picking.current.key,
                )
              }}
              onBlur={stopPicking}
              className="pointer-events-none absolute right-24 bottom-0 size-0 opacity-0"
            />
          </ColorSwatchRow>
        </>
      )}
    </fieldset>
  )
}
