import { LOUDNESS_TARGETS } from '@/common/audio'
import { DEFAULT_LOUDNESS_TARGET, type LoudnessTarget } from '@/common/project'
import { useDispatch, useEditorSelector } from '@/ui/editor/state'
import { InlineNumberField, SelectField } from '@/ui/shell/kit'

const CUSTOM = 'custom'

/** The loudness that clips, and films that ask for it, are brought to. */
export function LoudnessTargetPicker() {
  const dispatch = useDispatch()
  const stored = useEditorSelector((state) => state.loudnessTarget)
  const target = { ...DEFAULT_LOUDNESS_TARGET, ...stored }
  const set = (payload: Partial<LoudnessTarget>) => dispatch({ type: 'SET_LOUDNESS_TARGET', payload })
  const choose = (presetId: string) => {
    const preset = LOUDNESS_TARGETS.find(({ id }) => id === presetId)
    if (presetId === CUSTOM || !preset) set({ presetId: CUSTOM })
    else set({ presetId, targetLUFS: preset.targetLUFS, truePeakLimit: preset.truePeakLimit })
  }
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
      <div className="flex items-center justify-between">
        <span className="text-muted">LUFS</span>
        <InlineNumberField
          ariaLabel="Ziel in LUFS"
          value={target.targetLUFS}
          min={-40}
          max={0}
          step={0.5}
          onChange={(targetLUFS) => set({ presetId: CUSTOM, targetLUFS })}
        />
      </div>
      <div className="flex items-center justify-between">
        <span className="text-muted">dBTP</span>
        <InlineNumberField
          ariaLabel="Spitzengrenze in dBTP"
          value={target.truePeakLimit}
          min={-10}
          max={0}
          step={0.1}
          onChange={(truePeakLimit) => set({ presetId: CUSTOM, truePeakLimit })}
        />
      </div>
    </section>
  )
}
