/*
 * Edits the loudness target kept in the editor state, by preset or by number. Both ways go through
 * `set`, which dispatches just the fields that change. The preset shown and the two numbers are
 * read back from the state, so nothing is held in the component.
 */
import { LOUDNESS_TARGETS } from '@/common/audio'
import { DEFAULT_LOUDNESS_TARGET, type LoudnessTarget } from '@/common/project'
import { useDispatch, useEditorSelector } from '@/ui/editor/state'
import { InlineNumberField, SelectField } from '@/ui/shell/kit'

const CUSTOM = 'custom'

/** The loudness that clips, and films that ask for it, are brought to. */
export function LoudnessTargetPicker() {
  const dispatch = useDispatch()
  const stored = useEditorSelector((state) => state.loudnessTarget)
  // The stored target may be missing or partial; the defaults fill whatever it lacks.
  const target = { ...DEFAULT_LOUDNESS_TARGET, ...stored }
  const set = (payload: Partial<LoudnessTarget>) => dispatch({ type: 'SET_LOUDNESS_TARGET', payload })
  const choose = (presetId: string) => {
    const preset = LOUDNESS_TARGETS.find(({ id }) => id === presetId)
    // "custom" and ids without a preset send no numbers, so the present ones are not replaced. A
    // known preset sends both of its numbers together with its id.
    if (presetId === CUSTOM || !preset) set({ presetId: CUSTOM })
    else set({ presetId, targetLUFS: preset.targetLUFS, truePeakLimit: preset.truePeakLimit })
  }
  // A number set by hand also switches the preset to custom, since the pair may no longer match
  // the one that was chosen. Both fields end at 0 and differ in lower limit and step.
  const field = (
    unit: string,
    name: string,
    key: 'targetLUFS' | 'truePeakLimit',
    range: { min: number; step: number },
  ) => (
    <div className="flex items-center justify-between">
      <span className="text-muted">{unit}</span>
      <InlineNumberField
        {...range}
        ariaLabel={name}
        value={target[key]}
        max={0}
        onChange={(value) => set({ presetId: CUSTOM, [key]: value })}
      />
    </div>
  )
  return (
    <section
      aria-label="Lautheitsziel"
      className="flex w-48 flex-auto flex-col gap-2 rounded-lg bg-text/4 p-2 text-[11px]"
    >
      <h3 className="font-semibold">Lautheitsziel</h3>
      <SelectField
        aria-label="Vorgabe"
        value={target.presetId ?? CUSTOM}
        options={LOUDNESS_TARGETS.map(({ id, label, description }) => ({
          value: id,
          label,
          title: description,
        }))}
        onChange={({ target: { value } }) => choose(value)}
      />
      {field('LUFS', 'Ziel in LUFS', 'targetLUFS', { min: -40, step: 0.5 })}
      {field('dBTP', 'Spitzengrenze in dBTP', 'truePeakLimit', { min: -10, step: 0.1 })}
    </section>
  )
}
