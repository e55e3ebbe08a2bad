/*
 * Draws the bars on which the lengths of a clip's animations are dragged or typed. Clip durations
 * come in as seconds, everything else is counted in milliseconds, and places on a bar are shares
 * from 0 to 1 of the clip's length. The bars keep no lengths of their own: a grip or a number
 * field reports a wish through the callback, and the bar moves when the owner passes the changed
 * animation back in.
 */
import { type PointerEvent, useRef } from 'react'
import { clamp } from '@/common/basics'
import type { ClipAnimation, ClipLoopAnimation } from '@/common/project'
import { useHeldStep } from '@/ui/editor/kit'
import { InlineNumberField } from '@/ui/shell/kit'
import { formatLength, lengthsOf, loopRangeOf } from './timing'

/**
 * Used for the bar and for its number field, so that the two are seen to belong together.
 */
const OUT_BAR_COLOR = '#00b4d8'
const LOOP_BAR_COLOR = '#a855f7'

/** A grip that reports the pointer's place along its bar, from 0 to 1. */
function Grip({ at, onDrag }: { at: number; onDrag: (share: number) => void }) {
  const hold = useHeldStep()
  // The function handed over on press lives as long as the drag, while each render brings a new
  // onDrag. Going through the ref reaches the latest one; otherwise every move would work from the
  // animation as it was on press.
  const drag = useRef(onDrag)
  drag.current = onDrag
  const press = (event: PointerEvent<HTMLElement>) => {
    // The bar is measured once per press and must be the direct parent of the grip. On a bar 200
    // px wide that begins at 50, a pointer at 100 gives 0.25; beyond the ends the share stays at 0
    // or 1.
    const { left, width } = event.currentTarget.parentElement!.getBoundingClientRect()
    hold(event, ({ clientX }) => drag.current(clamp((clientX - left) / width, 0, 1)))
  }
  return (
    <span
      onPointerDown={press}
      className="absolute -inset-y-1 w-1.5 -translate-x-1/2 cursor-ew-resize touch-none rounded-full bg-text shadow-thumb"
      style={{ left: `${at * 100}%` }}
    />
  )
}

/**
 * All amounts are milliseconds, though the field shows seconds.
 */
interface FieldProps {
  label?: string
  name?: string
  color?: string
  ms: number
  min?: number
  max: number
  onChange: (ms: number) => void
}

/**
 * Divides by 1000 on the way in and multiplies on the way out: 1500 ms reads 1.5 s. A caller
 * without a label has to pass a name, as the default name is built from the label.
 */
const SecondsField = ({
  label,
  name = `${label}: Dauer`,
  color,
  ms,
  min = 100,
  max,
  onChange,
}: FieldProps) => (
  <span className="flex items-center gap-1 text-[11px]" style={{ color: color ?? 'var(--color-accent)' }}>
    {label}
    <InlineNumberField
      ariaLabel={name}
      value={ms / 1000}
      unit="s"
      min={min / 1000}
      max={max / 1000}
      step={0.1}
      decimals={1}
      onChange={(seconds) => onChange(seconds * 1000)}
    />
  </span>
)

/**
 * A missing or zero duration counts as 5 s, which also keeps the shares below from dividing by
 * zero.
 */
const totalOf = (clipDuration?: number) => (clipDuration || 5) * 1000

interface AnimationTimelineSliderProps {
  /** Seconds. */
  clipDuration?: number
  currentAnimation?: ClipAnimation
  onUpdateAnimation: (slot: 'in' | 'out' | 'combo', record: ClipLoopAnimation) => void
}

/** How much of the clip its ways in and out take. */
export function AnimationTimelineSlider(props: AnimationTimelineSliderProps) {
  const { currentAnimation: animation, onUpdateAnimation } = props
  const total = totalOf(props.clipDuration)
  const lengths = lengthsOf(animation)
  // With a combination both sides write to its one record. Where there is no record nothing is
  // reported, so the slider cannot create an animation.
  const apply = (side: 'in' | 'out', durationMs: number) => {
    const slot = animation?.combo ? 'combo' : side
    const record = animation?.[slot]
    if (record) onUpdateAnimation(slot, { ...record, durationMs })
  }
  // An animation may be longer than its clip; it then fills the bar instead of running over the
  // edge.
  const share = (ms: number) => Math.min(ms / total, 1)
  // The way out is measured from the right end: in a clip of 5000 ms its grip at 0.7 means 1500
  // ms.
  const [entering, leaving] = [share(lengths.in), share(lengths.out)]
  // Each way may grow into what the other leaves: with 1500 ms out of 5000 taken, 3500 remain. At
  // least 100 ms are allowed, even if the other takes up everything. A combination may fill the
  // clip.
  const field = (side: 'in' | 'out', label: string, color?: string) => (
    <SecondsField
      {...{ label, color }}
      ms={lengths[side]}
      max={lengths.isCombo ? total : Math.max(100, total - lengths[side === 'in' ? 'out' : 'in'])}
      onChange={(ms) => apply(side, ms)}
    />
  )
  return (
    <div>
      <div className="flex justify-between text-[11px] text-muted">
        <span>0s</span>
        <span>{formatLength(total)}</span>
      </div>
      <div className="relative my-1.5 h-2.5 rounded-full bg-text/10">
        {entering > 0 && (
          <>
            <span
              className="absolute inset-y-0 left-0 rounded-l-full bg-accent"
              style={{ width: `${entering * 100}%` }}
            />
            <Grip at={entering} onDrag={(at) => apply('in', at * total)} />
          </>
        )}
        {leaving > 0 && (
          <>
            <span
              className="absolute inset-y-0 right-0 rounded-r-full"
              style={{ width: `${leaving * 100}%`, background: OUT_BAR_COLOR }}
            />
            <Grip at={1 - leaving} onDrag={(at) => apply('out', (1 - at) * total)} />
          </>
        )}
      </div>
      <div className="flex min-h-[17px] justify-between">
        {(lengths.isCombo || lengths.in > 0) && field('in', lengths.isCombo ? 'Dauer' : 'Ein')}
        <span />
        {!lengths.isCombo && lengths.out > 0 && field('out', 'Aus', OUT_BAR_COLOR)}
      </div>
    </div>
  )
}

interface LoopTimelineSliderProps {
  clipDuration?: number
  loopAnimation: ClipLoopAnimation
  /** Infinity is the clip's end. */
  onChange: (edge: 'start' | 'end', ms: number) => void
}

export function LoopTimelineSlider({ clipDuration, loopAnimation, onChange }: LoopTimelineSliderProps) {
  const total = totalOf(clipDuration)
  const { start, end } = loopRangeOf(loopAnimation, total)
  // Dragging to the end reports Infinity instead of the shown clip's length. Other clips that are
  // meant can be longer, and for them 4000 ms would be a place in the middle.
  const apply = (edge: 'start' | 'end') => (ms: number) => onChange(edge, ms < total ? ms : Infinity)
  // The fields keep 100 ms between the edges: with a loop from 1000 to 3000 ms the start goes up
  // to 2900 and the end down to 1100. The grips have no such limit here and leave it to the owner.
  return (
    <div>
      <div className="flex items-center gap-1 text-[11px] text-muted">
        <span className="flex-1">Schleife</span>
        <SecondsField
          name="Schleife: Beginn"
          ms={start}
          min={0}
          max={Math.max(0, end - 100)}
          onChange={apply('start')}
        />
        –
        <SecondsField
          name="Schleife: Ende"
          ms={end}
          min={Math.min(total, start + 100)}
          max={total}
          onChange={apply('end')}
        />
      </div>
      <div className="relative my-1.5 h-2 rounded-full bg-text/10">
        <span
          className="absolute inset-y-0 rounded-full"
          style={{
            left: `${(start / total) * 100}%`,
            right: `${(1 - end / total) * 100}%`,
            background: LOOP_BAR_COLOR,
          }}
        />
        <Grip at={start / total} onDrag={(at) => apply('start')(at * total)} />
        <Grip at={end / total} onDrag={(at) => apply('end')(at * total)} />
      </div>
    </div>
  )
}
