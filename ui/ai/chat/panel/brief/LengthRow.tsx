/*
 * Sets the film's length with a coarse slider and a number field beside it. Both write the same
 * targetSeconds, but the slider ends at LONG_FILM_S while the field has no upper limit. For a
 * longer film the slider therefore rests at its end, the clock shows the true length, and a
 * warning tells roughly how many clips it takes.
 */
import type { VideoEngine } from '@/common/generation'
import { clock } from '@/common/time'
import { SHORTEST_FILM_S } from '@/making/auto'
import { InlineNumberField, Slider } from '@/ui/shell/kit'
import { clipCount, LONG_FILM_S } from './engines'
import type { RowProps } from './rows'

/**
 * Also the slider's minimum, which puts its stops on multiples of 15, from 15 up to 600.
 */
const STEP_S = 15

export function LengthRow({ brief, onChange, disabled, engine }: RowProps & { engine: VideoEngine | null }) {
  const { targetSeconds } = brief
  // The brief gets whole seconds, whichever control the number comes from.
  const change = (seconds: number) => onChange({ targetSeconds: Math.round(seconds) })
  return (
    <div>
      <Slider
        layout="inline"
        label="Länge"
        min={STEP_S}
        max={LONG_FILM_S}
        step={STEP_S}
        value={Math.min(targetSeconds, LONG_FILM_S)}
        disabled={disabled}
        onChange={change}
        valueSlot={<span className="w-10 text-right text-xs tabular-nums">{clock(targetSeconds)}</span>}
        valueAfter={
          <InlineNumberField
            value={targetSeconds}
            unit=" s"
            min={SHORTEST_FILM_S}
            ariaLabel="Länge in Sekunden"
            disabled={disabled}
            onChange={change}
            className="w-12"
          />
        }
      />
      {targetSeconds > LONG_FILM_S && (
        <p className="text-warning text-xs">
          {`So ein langes Video besteht aus rund ${clipCount(targetSeconds, engine)} Clips. Das dauert sehr lange.`}
        </p>
      )}
    </div>
  )
}
