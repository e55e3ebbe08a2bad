/*
 * Sets how loud a clip is, where it sits between left and right, and how it fades. Volume, balance
 * and mute go through `ownSound`, which prefers the sound that `soundBeside` finds over the clip
 * itself; the fades use `useClipAudio` without it. Levels are written through `levels`, which also
 * handles their keyframes, while mute and fades are plain changes to the audio settings.
 */
import { fadesWithin } from '@/common/audio'
import { clamp, tenths } from '@/common/basics'
import { heardBeside, soundBeside } from '@/common/editing'
import { clipLocalTime } from '@/common/editing/effects'
import { linearKeyframeValueAt } from '@/common/keyframes'
import { CheckRow, FixedSection, keyframesInClip, PropertySlider, ResettableSlider } from '@/ui/editor/kit'
import { useEditorSelector, usePlayheadTime } from '@/ui/editor/state'
import { useClip } from '../panel/ClipContext'
import type { ClipsMeant } from '../panel/chosenClips'
import { useClipAudio } from './useClipAudio'

/** Whoever silences a sound still means that one. */
const ownSound: ClipsMeant = (state, clip) => [soundBeside(state, clip) ?? clip]

interface LevelRowProps {
  property: 'volume' | 'pan'
  label: string
  min: number
  max: number
  defaultValue: number
}

/** A level that holds for the whole clip, until it is keyed. */
function LevelRow({ property, ...range }: LevelRowProps) {
  // Clip, stored level and edits come from the same call, and the time below is worked out from
  // that clip, so the keyframes are read and set on one time axis.
  const { clip, audio, levels } = useClipAudio(ownSound)
  const time = clipLocalTime(clip, usePlayheadTime({ maxHz: 8 }))
  // Holds where no keyframes decide. With `??` a stored volume of 0 stays 0 and doesn't turn into
  // the default of 100.
  const fixed = audio[property] ?? range.defaultValue
  return (
    <PropertySlider
      {...range}
      // As it is heard, whatever the easing.
      value={linearKeyframeValueAt({ keyframes: clip.keyframes }, property, time, fixed)}
      unit="%"
      propertyId={property}
      keyframes={keyframesInClip(clip)}
      currentTime={time}
      onGoToKeyframe={levels.goToClipTime}
      onAddKeyframe={levels.toggleKeyframeAtPlayhead}
      onChange={(value) => levels.editClipProperty(property, value)}
    />
  )
}

/** In an interview the camera's sound is often silent, and somebody would turn that up. */
function BesideNote() {
  const { clip } = useClip()
  // Joined inside the selector because equal strings compare as equal, while a list from `map`
  // would be a new object on each call.
  const names = useEditorSelector((state) =>
    heardBeside(state, clip)
      .map(({ title, name }) => `„${title || name || 'Ton'}“`)
      .join(', '),
  )
  return (
    names && (
      <p className="text-[11px] text-muted">
        Mit diesem Clip ist auch {names} zu hören. Wie laut, stellst du dort ein.
      </p>
    )
  )
}

export function VolumeSection() {
  const { audio, change } = useClipAudio(ownSound)
  return (
    <FixedSection title="Lautstärke" icon="volume">
      <BesideNote />
      <LevelRow property="volume" label="Lautstärke" min={0} max={200} defaultValue={100} />
      <LevelRow property="pan" label="Balance" min={-100} max={100} defaultValue={0} />
      <CheckRow label="Stumm" checked={Boolean(audio.muted)} onChange={(muted) => change({ muted })} />
    </FixedSection>
  )
}

/**
 * Caps the fade sliders: a clip of 7200 s gets 60 as its maximum, one of 8 s gets 8. One of 0.04 s
 * still gets 0.1, so the maximum stays above the minimum of 0.
 */
const LONGEST_FADE_S = 60

export function FadesSection() {
  const { clip, audio, change } = useClipAudio()
  // Of a whole match each pixel would be seconds.
  const longest = clamp(tenths(clip.duration), 0.1, LONGEST_FADE_S)
  // Shows the fade as `fadesWithin` gives it, which needn't be the stored number. A change also
  // sets the matching `Cut` value to 0: pulling the way in to 1.5 writes `fadeIn: 1.5` and
  // `fadeInCut: 0`, and leaves the way out alone.
  const row = (key: 'fadeIn' | 'fadeOut', label: string) => (
    <ResettableSlider
      label={label}
      value={fadesWithin(audio)[key]}
      min={0}
      max={longest}
      step={0.1}
      unit=" s"
      onChange={(seconds) => change({ [key]: seconds, [`${key}Cut`]: 0 })}
    />
  )
  return (
    <FixedSection title="Ein-/Ausblenden" icon="transitions">
      {row('fadeIn', 'Einblenden')}
      {row('fadeOut', 'Ausblenden')}
    </FixedSection>
  )
}
