import { clipTypesThatAre } from '@/common/project'
import { ResettableSlider, SearchableSection } from '@/ui/editor/kit'
import { Dropdown } from '@/ui/shell/kit'
import { useChosenClips } from '../panel/chosenClips'

const DUCKING_ROLES = [
  { value: 'none', label: 'Keine Rolle', icon: 'close', isSpeech: false, isDuckable: false },
  { value: 'speech', label: 'Sprache', icon: 'mic', isSpeech: true, isDuckable: false },
  { value: 'music', label: 'Musik', icon: 'music_note', isSpeech: false, isDuckable: true },
]
const DEFAULTS = { isSpeech: false, isDuckable: false, duckAmount: 70, duckAttack: 0.1, duckRelease: 0.3 }

const SOUNDS = clipTypesThatAre('medium', 'heard')

/** Music gives way while somebody speaks: here the chosen clips say which of both they are. */
export function DuckingSection() {
  const { clip, changeProps } = useChosenClips(SOUNDS, { heard: true })
  const props = { ...DEFAULTS, ...clip.props } as typeof DEFAULTS
  const role =
    DUCKING_ROLES.find(
      ({ isSpeech, isDuckable }) =>
        isSpeech === Boolean(props.isSpeech) && isDuckable === Boolean(props.isDuckable),
    ) ?? DUCKING_ROLES[0]!
  const row = (
    key: 'duckAmount' | 'duckAttack' | 'duckRelease',
    label: string,
    max: number,
    unit: string,
  ) => (
    <ResettableSlider
      label={label}
      value={Number(props[key])}
      min={0}
      max={max}
      step={unit === '%' ? 1 : 0.05}
      unit={unit}
      defaultValue={DEFAULTS[key]}
      onChange={(value) => changeProps({ [key]: value })}
    />
  )
  return (
    <SearchableSection
      title="Auto-Ducking"
      icon="graphic_eq"
      hasChanges={Object.entries(DEFAULTS).some(
        ([key, value]) => props[key as keyof typeof DEFAULTS] !== value,
      )}
      onReset={() => changeProps(DEFAULTS)}
      actions={
        <Dropdown
          title="Rolle dieses Clips"
          aria-label="Rolle dieses Clips"
          className="h-7!"
          value={role.value}
          options={DUCKING_ROLES}
          onChange={({ value }) => {
            const { isSpeech, isDuckable } = DUCKING_ROLES.find((entry) => entry.value === value)!
            changeProps({ isSpeech, isDuckable })
          }}
        />
      }
    >
      {role.value === 'music' ? (
        <>
          {row('duckAmount', 'Absenkung', 100, '%')}
          {row('duckAttack', 'Absenken in', 2, ' s')}
          {row('duckRelease', 'Zurück in', 5, ' s')}
        </>
      ) : (
        <p className="text-[11px] text-muted">
          {role.value === 'speech'
            ? 'Musik wird leiser, während dieser Clip zu hören ist.'
            : 'Als Musik wird dieser Clip leiser, während ein Clip mit Sprache zu hören ist.'}
        </p>
      )}
    </SearchableSection>
  )
}
