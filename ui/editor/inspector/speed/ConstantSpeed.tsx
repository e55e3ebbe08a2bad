/*
 * Sets one fixed rate for a clip and holds the switches that go with it. The slider, the number
 * field and the preset list write through `change` with mode 'standard', and what they show is
 * worked out again from the rate that comes back, so only the wish for a rate of one's own is kept
 * here as state. Pitch goes through `change` too, while the rows for reverse and time remap send
 * actions of their own for the single clip.
 */
import { useState } from 'react'
import { defaultTimeRemapKeyframes } from '@/common/keyframes'
import { mediumOf } from '@/common/project'
import { clampSpeedRate, formatSpeedRate } from '@/common/speed'
import { CheckRow, FixedSection, OfOneNote } from '@/ui/editor/kit'
import { useDispatch, useEditorSelector } from '@/ui/editor/state'
import { Dropdown, InlineNumberField, SliderTrack, useSliderValue } from '@/ui/shell/kit'
import { useClip } from '../panel/ClipContext'
import { ReverseRow } from './reverse'
import { positionToRate, rateToPosition, SPEED_PRESETS } from './scale'
import { useClipSpeed } from './useClipSpeed'

/** Lets the clip's time be drawn freely, in the graph editor; switched off, what was drawn is kept. */
function TimeRemapRow() {
  const { clip } = useClip()
  const dispatch = useDispatch()
  const isDrawable = useEditorSelector((state) => state.showGraphEditor === true)
  const toggle = (enabled: boolean) => {
    const drawn = clip.timeRemap?.keyframes ?? []
    // One keyframe spans no stretch of time, so fewer than two count as nothing drawn and the
    // default ones for the clip's duration are used. They are sent when switching off as well,
    // which is how a drawing outlives it.
    const keyframes = drawn.length > 1 ? drawn : defaultTimeRemapKeyframes(clip.duration)
    dispatch({ type: 'SET_TIME_REMAP', payload: { clipId: clip.id, enabled, keyframes } })
    // The action names no wanted state, so it is sent only while the graph editor is hidden;
    // switching the remap off leaves the editor as it is.
    if (enabled && !isDrawable) dispatch({ type: 'TOGGLE_GRAPH_EDITOR' })
  }
  return <CheckRow label="Time-Remap" checked={clip.timeRemap?.enabled === true} onChange={toggle} />
}

/**
 * Can't clash with a preset in the list, since those values are numbers written as text.
 */
const CUSTOM = '__custom'
const SAME_RATE = 0.01

export function ConstantSpeedSection() {
  const { clip, speed, change } = useClipSpeed()
  // Sound is ruled out only by an explicit false: with no medium found, the pitch row still shows.
  const hasSound = useEditorSelector((state) => mediumOf(clip, state.media)?.hasAudio !== false)
  const [custom, setCustom] = useState(false)
  const { rate } = speed
  // Compares with a tolerance, as a rate may carry a fraction: 2.004 shows as the preset 2, 2.02
  // as a rate of its own.
  const preset = SPEED_PRESETS.find((candidate) => Math.abs(candidate - rate) < SAME_RATE)
  // The flag keeps the number field open when the typed rate happens to meet a preset; without it
  // the field would vanish on reaching 2.
  const isCustom = custom || preset === undefined
  const set = (next: number) => change({ mode: 'standard', rate: clampSpeedRate(next) })
  const slider = useSliderValue({
    min: 0,
    max: 100,
    value: rateToPosition(rate),
    // Two decimals are enough for the readout and keep long fractions out of the clip. With limits
    // of 0.1 and 10, as on the labels, position 75 gives 1 + 0.5 * 9 = 5.5.
    onChange: (position) => set(Number(positionToRate(position).toFixed(2))),
  })
  return (
    <FixedSection
      title="Geschwindigkeit"
      icon="rate-stretch"
      actions={
        <>
          {isCustom && (
            <InlineNumberField
              ariaLabel="Geschwindigkeit"
              value={rate}
              unit="x"
              min={0.1}
              step={0.1}
              decimals={2}
              onChange={set}
            />
          )}
          <Dropdown
            title="Geschwindigkeits-Vorlage"
            aria-label="Geschwindigkeits-Vorlage"
            className="h-7!"
            value={isCustom ? CUSTOM : String(preset)}
            options={[
              { value: CUSTOM, label: 'Eigene' },
              ...SPEED_PRESETS.map((value) => ({ value: String(value), label: formatSpeedRate(value) })),
            ]}
            onChange={({ value }) => {
              // Choosing "Eigene" only opens the number field and leaves the rate alone; a preset
              // closes the field and writes its rate.
              setCustom(value === CUSTOM)
              if (value !== CUSTOM) change({ mode: 'standard', rate: Number(value) })
            }}
          />
        </>
      }
    >
      <div>
        <div className="relative">
          <span className="absolute top-0 left-1/2 h-4 w-px bg-text/30" />
          <SliderTrack label="Geschwindigkeit" valueText={formatSpeedRate(rate)} {...slider.bar} step={0.5} />
        </div>
        <div className="mt-0.5 flex justify-between text-[11px] text-muted">
          <span>0.1x</span>
          <span>1x</span>
          <span>10x</span>
        </div>
      </div>
      {hasSound && (
        <CheckRow
          label="Tonhöhe beibehalten"
          checked={Boolean(speed.audio?.keepPitch)}
          onChange={(keepPitch) => change({ audio: { ...speed.audio, keepPitch } })}
        />
      )}
      <ReverseRow />
      <TimeRemapRow />
      <OfOneNote>Rückwärts und Time-Remap gelten nur für diesen Clip.</OfOneNote>
    </FixedSection>
  )
}
