/*
 * Draws the keyframes of a parameter as diamonds on a bar as long as the clip, with a line at the
 * current time. A click on a diamond seeks to its exact time. Every position is a share of the
 * duration, so the bar can take any width.
 */
import { withComma } from '@/common/basics'
import { keyframeNear, percentOf, sortKeyframes } from '@/common/editing/effects'
import type { Keyframe } from '@/common/project'
import { cx, PlainButton } from '@/ui/shell/kit'

export const KeyframeGlyph = ({ filled }: { filled: boolean }) => (
  <span className={cx('block size-2 rotate-45 border border-current', filled && 'bg-current')} />
)

export interface KeyframeStripProps {
  keyframes: readonly Keyframe<unknown>[]
  /** Seconds from the clip's start, like the keyframes'. */
  time: number
  duration: number
  fps: number
  onSeek: (time: number) => void
  label: string
}

export function KeyframeStrip({ keyframes, time, duration, fps, onSeek, label }: KeyframeStripProps) {
  // Null when no keyframe is close enough to the current time. Then near?.time is undefined, which
  // equals no keyframe's time, and no diamond is filled.
  const near = keyframeNear(keyframes, time, fps)
  return (
    <fieldset aria-label={`Keyframes ${label}`} className="relative h-5 min-w-0 flex-1 rounded bg-text/6">
      <span className="absolute inset-y-0 w-px bg-error" style={{ left: `${percentOf(time, duration)}%` }} />
      {sortKeyframes(keyframes).map((keyframe, index) => {
        // The time is rounded for the label, while seeking uses the full value.
        const title = `Keyframe bei ${withComma(keyframe.time, 2)} s`
        return (
          <PlainButton
            key={index}
            label={title}
            onClick={() => onSeek(keyframe.time)}
            style={{ left: `${percentOf(keyframe.time, duration)}%` }}
            className="absolute top-1/2 flex size-4 -translate-x-1/2 -translate-y-1/2 items-center justify-center text-warning"
          >
            <KeyframeGlyph filled={keyframe.time === near?.time} />
          </PlainButton>
        )
      })}
    </fieldset>
  )
}
