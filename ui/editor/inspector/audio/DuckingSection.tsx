/*
 * Shows and sets which part the chosen clips take in ducking. The part itself isn't stored: it is
 * derived from the flags `isSpeech` and `isDuckable`, and a choice writes both at once. The
 * sliders are there for music alone; the other two cases get a line of text instead.
 */
import { clipTypesThatAre } from '@/common/project'
import { rowsOf, SearchableSection } from '@/ui/editor/kit'
import { Dropdown } from '@/ui/shell/kit'
import { useChosenClips } from '../panel/chosenClips'
import { heardWith } from './useClipAudio'

const DUCKING_ROLES = [
  { value: 'none', label: 'Keine Rolle', icon: 'close' },
  { value: 'speech', label: 'Sprache', icon: 'mic' },
  { value: 'music', label: 'Musik', icon: 'music_note' },
]
/**
 * Used three times: it fills in what a clip lacks, decides whether the section counts as changed,
 * and is what a reset writes. A new setting has to be entered here to take part in all three.
 */
const DEFAULTS = { isSpeech: false, isDuckable: false, duckAmount: 70, duckAttack: 0.1, duckRelease: 0.3 }
const SECONDS = { step: 0.05, unit: ' s' }

const SOUNDS = clipTypesThatAre('medium', 'heard')

/** Music gives way while somebody speaks: here the chosen clips say which of both they are. */
export function DuckingSection() {
  const { clip, changeProps } = useChosenClips(SOUNDS, heardWith)
  // Stored values win, so a clip with only `duckAmount: 40` shows 40 beside an attack of 0.1 and a
  // release of 0.3. That 40 still counts as a change when the role is "none" and its slider is
  // hidden.
  const props = { ...DEFAULTS, ...clip.props } as typeof DEFAULTS
  const { isSpeech, isDuckable } = props
  // Equal flags mean no role, also when both are set. `isSpeech` alone gives "speech",
  // `isDuckable` alone gives "music".
  const role = Boolean(isSpeech) === Boolean(isDuckable) ? 'none' : isSpeech ? 'speech' : 'music'
  const rows = rowsOf(props, changeProps)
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
          value={role}
          options={DUCKING_ROLES}
          onChange={({ value }) =>
            changeProps({ isSpeech: value === 'speech', isDuckable: value === 'music' })
          }
        />
      }
    >
      {role === 'music' ? (
        <>
          {rows.slider('duckAmount', 'Absenkung', { initial: DEFAULTS.duckAmount })}
          {rows.slider('duckAttack', 'Absenken in', { ...SECONDS, max: 2, initial: DEFAULTS.duckAttack })}
          {rows.slider('duckRelease', 'Zurück in', { ...SECONDS, max: 5, initial: DEFAULTS.duckRelease })}
        </>
      ) : (
        <p className="text-[11px] text-muted">
          {role === 'speech'
            ? 'Musik wird leiser, während dieser Clip zu hören ist.'
            : 'Als Musik wird dieser Clip leiser, während ein Clip mit Sprache zu hören ist.'}
        </p>
      )}
    </SearchableSection>
  )
}
