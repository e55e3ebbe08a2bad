/*
 * Edits the motion blur of one composition: a toggle and three number fields built from a table.
 * Each change goes out as a comp.settings command that carries the full settings, so there is no
 * local copy, and the new values come back through item. If the command isn't possible, its reason
 * is shown below the fields.
 */
import { type GraphicComp, type MotionBlurSettings, normalizeMotionBlur } from '@/common/graphics'
import { InlineNumberField, LabeledRow, Toggle } from '@/ui/shell/kit'
import type { CanRunGraphicCommand, RunGraphicCommand } from '../editing'
import { useVisitKey } from '../properties'

/**
 * The keys are those of the settings, so a field can read its value and build its patch by key.
 * What remains besides key and label is passed on to the number field as it is.
 */
const FIELDS = [
  { key: 'shutterAngle', label: 'Verschlusswinkel', unit: '°', min: 0, max: 720 },
  { key: 'shutterPhase', label: 'Verschlussphase', unit: '°', min: -360, max: 360 },
  { key: 'samples', label: 'Samples', unit: '', min: 2, max: 64, title: 'Samples pro Frame' },
] as const

interface CompMotionBlurSettingsProps {
  item: GraphicComp
  run: RunGraphicCommand
  can: CanRunGraphicCommand
}

export function CompMotionBlurSettings({ item, run, can }: CompMotionBlurSettingsProps) {
  const compId = item.id
  const visitKey = useVisitKey('comp.motionBlur')
  // A composition may have no motion blur stored or only part of it; after this every field has a
  // value to show.
  const settings = normalizeMotionBlur(item.comp.motionBlur)
  // Asked with the present settings, so a refusal shows before anything is changed.
  const verdict = can('comp.settings', { compId, motionBlur: settings })
  // A patch such as samples 32 is laid over the other settings, since the command is given the
  // whole set. The coalesceKey marks changes that may be merged into one step of the history.
  const change = (patch: Partial<MotionBlurSettings>) =>
    run('comp.settings', { compId, motionBlur: { ...settings, ...patch } }, { coalesceKey: visitKey() })
  return (
    <section className="shrink-0 border-line border-t px-3 py-2">
      <Toggle
        label={<span className="text-xs">Bewegungsunschärfe</span>}
        title="Bewegungsunschärfe der Komposition (Export und Vorschau)"
        checked={settings.enabled}
        onChange={(enabled) => change({ enabled })}
      />
      <div className={settings.enabled ? undefined : 'opacity-50'}>
        {FIELDS.map(({ key, label, ...field }) => (
          <LabeledRow key={key} label={label} className="min-h-7!">
            <InlineNumberField
              {...field}
              step={1}
              ariaLabel={label}
              value={settings[key]}
              onChange={(value) => change({ [key]: value })}
            />
          </LabeledRow>
        ))}
      </div>
      {verdict !== true && (
        <p role="alert" className="text-error text-xs">
          {verdict}
        </p>
      )}
    </section>
  )
}
