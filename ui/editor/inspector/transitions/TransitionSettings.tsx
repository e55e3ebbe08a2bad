import type { Transition, TransitionSfx } from '@/common/project'
import { SFX_LIBRARY } from '@/common/sfx'
import { DEFAULT_TRANSITION_DURATION, transitionKind } from '@/common/timeline'
import { ColorInput, NumberRow, rowsOf } from '@/ui/editor/kit'
import { normalizeTransitionParams, transitionRow } from '@/ui/render/transitions'
import { ChoiceRow, choicesOf, InlineNumberField, LabeledRow } from '@/ui/shell/kit'

const DIRECTIONS = choicesOf({ left: 'Von links', right: 'Von rechts', up: 'Von oben', down: 'Von unten' })
const SOUND_OPTIONS = [
  { value: '', label: 'Kein Sound' },
  ...SFX_LIBRARY.map(({ id, nameDe }) => ({ value: id, label: nameDe })),
]
const SOUND_GAIN_DB = -8
const FLICKER_COLOR = '#E0162B'

/** Short colours are white to the browser's chooser. */
const full = (color: string) => (color.length === 7 ? color.toLowerCase() : '#ffffff')

interface TransitionSettingsProps {
  transition: Transition
  onChange: (transition: Transition) => void
}

export function TransitionSettings({ transition, onChange }: TransitionSettingsProps) {
  const { params: settable = {}, sides } = transitionRow(transitionKind(transition))
  const { colors, direction, intensity, flicker } = normalizeTransitionParams(transition)
  const setParams = (change: Record<string, unknown>) =>
    onChange({ ...transition, params: { ...transition.params, ...change } })
  const { sfx } = transition
  const setSound = (next: TransitionSfx | undefined) => onChange({ ...transition, sfx: next })
  const colorCount = settable.colors?.length ?? 0
  const shownColors = Array.from({ length: colorCount }, (_, i) =>
    full(colors[i] ?? colors.at(-1) ?? '#FFFFFF').toUpperCase(),
  )
  const flickerColor = flicker?.color ?? FLICKER_COLOR
  return (
    <div>
      <p className="font-medium text-[11px] text-muted">Übergang-Einstellungen</p>
      <NumberRow
        label="Dauer"
        ariaLabel="Dauer des Übergangs"
        // The record counts each side of the cut for itself.
        value={2 * (transition.duration || DEFAULT_TRANSITION_DURATION)}
        unit=" s"
        min={0.02}
        step={0.02}
        onChange={(seconds) => onChange({ ...transition, duration: seconds / 2 })}
      />
      {colorCount > 0 && (
        <LabeledRow label={colorCount > 1 ? 'Farben' : 'Farbe'}>
          {shownColors.map((color, index) => (
            <ColorInput
              key={index}
              label={`Farbe ${index + 1}`}
              color={color}
              onChange={(next) => setParams({ colors: shownColors.with(index, next.toUpperCase()) })}
            />
          ))}
        </LabeledRow>
      )}
      {settable.direction &&
        rowsOf({ direction }, setParams).choice('direction', 'Richtung', DIRECTIONS, 'left')}
      {settable.intensity !== undefined && (
        <NumberRow
          label="Stärke"
          value={Math.round(intensity * 100)}
          unit="%"
          min={0}
          onChange={(percent) => setParams({ intensity: percent / 100 })}
        />
      )}
      {sides === 'lit' && (
        <LabeledRow label="Flackern">
          <ColorInput
            label="Flackerfarbe"
            color={flickerColor}
            onChange={(color) =>
              setParams({ flicker: { color: color.toUpperCase(), count: flicker?.count ?? 2 } })
            }
          />
          <InlineNumberField
            ariaLabel="Bilder des Flackerns"
            value={flicker?.count ?? 0}
            unit=" Bilder"
            min={0}
            zeroLabel="aus"
            onChange={(count) => setParams({ flicker: { color: flickerColor, count } })}
          />
        </LabeledRow>
      )}
      <ChoiceRow
        label="Sound"
        value={sfx?.id ?? ''}
        options={SOUND_OPTIONS}
        onChange={(value) =>
          setSound(value ? { id: value, gainDb: sfx?.gainDb ?? SOUND_GAIN_DB } : undefined)
        }
      />
      {sfx && (
        <NumberRow
          label="Lautstärke"
          ariaLabel="Lautstärke des Sounds"
          value={sfx.gainDb ?? SOUND_GAIN_DB}
          unit=" dB"
          step={0.5}
          onChange={(gainDb) => setSound({ ...sfx, gainDb })}
        />
      )}
    </div>
  )
}
