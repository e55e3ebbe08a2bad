/*
 * Edits the name, duration and frame rate of one composition, each through its own comp.settings
 * command. Duration and rate first pass through newCompParams together with the rest of the
 * composition, so that the values sent fit each other. The name is trimmed, and an empty one is
 * dropped without a command.
 */
import { thousandths } from '@/common/basics'
import { fpsToRational, type GraphicComp } from '@/common/graphics'
import { secondsToTicks, ticksToSeconds } from '@/common/time'
import { InlineNumberField, LabeledRow, SelectField } from '@/ui/shell/kit'
import type { RunGraphicCommand } from '../editing'
import { newCompParams } from '../menus'
import { CommitTextField, useVisitKey } from '../properties'

const RATES = [23.976, 24, 25, 29.97, 30, 50, 59.94, 60]
/**
 * Upper bound of the duration field in seconds, which is one hour.
 */
const LONGEST_SECONDS = 3600

export function CompSettings({ item, run }: { item: GraphicComp; run: RunGraphicCommand }) {
  const { id: compId, name, comp } = item
  const visitKey = useVisitKey('comp.duration')
  // The exact quotient wouldn't match the list: 30000/1001 is 29.97003 and not 29.97.
  const rate = thousandths(comp.fps.num / comp.fps.den)
  // A rate outside the list, such as 15, is put in front; otherwise the select would have no
  // option for its own value.
  const rates = RATES.includes(rate) ? RATES : [rate, ...RATES]
  return (
    <section className="shrink-0 border-line border-t px-3 py-2">
      <LabeledRow label="Name" className="min-h-7!">
        <CommitTextField
          label="Name der Komposition"
          value={name}
          width={136}
          onCommit={(text) => text.trim() && run('comp.settings', { compId, name: text.trim() })}
        />
      </LabeledRow>
      <LabeledRow label="Dauer" className="min-h-7!">
        <InlineNumberField
          ariaLabel="Dauer"
          unit=" s"
          min={0.04}
          max={LONGEST_SECONDS}
          step={0.01}
          value={ticksToSeconds(comp.duration)}
          onChange={(seconds) => {
            // Only the duration is taken from the result, so typing here leaves the rate alone.
            // The coalesceKey lets the values passed through while editing merge into one step.
            const { duration } = newCompParams({ ...comp, duration: secondsToTicks(seconds) })
            run('comp.settings', { compId, duration }, { coalesceKey: visitKey() })
          }}
        />
      </LabeledRow>
      <LabeledRow label="Bildrate" className="min-h-7!">
        <SelectField
          fullWidth={false}
          aria-label="Bildrate"
          className="h-6! w-28 rounded-md! px-2! text-xs!"
          value={rate}
          options={rates.map((value) => ({ value, label: `${value.toLocaleString('de-DE')} fps` }))}
          onChange={({ target }) => {
            // The option's value arrives as text and becomes a fraction again. The duration is
            // sent along because it is worked out anew for the new rate.
            const { fps, duration } = newCompParams({ ...comp, fps: fpsToRational(Number(target.value)) })
            run('comp.settings', { compId, fps, duration })
          }}
        />
      </LabeledRow>
    </section>
  )
}
