/*
 * Turns the loudness of a sound into keyframes that move one property of the clip between two
 * values. A run measures the levels of the chosen band while the clip is seen, maps them to the
 * range, and applies the resulting actions to the composition that was current at the click.
 * Sound, property and ranges are kept under the clip's id, whereas the band is one stored choice
 * for all clips.
 */
import { audioKeyframes, isTrackAudible } from '@/common/audio'
import { compositionWith, withNestsOpen } from '@/common/editing'
import { CLIP_PROPERTIES, type ClipPropertyName, clipPropertiesOf, clipPropertyLabel } from '@/common/project'
import { currentProject } from '@/making/world/projects'
import { AudioButton, FixedSection, NumberRow } from '@/ui/editor/kit'
import { useEditor, useEditorSelector, useLastingWork, workOn } from '@/ui/editor/state'
import { ExtractedSounds } from '@/ui/render/audio'
import { ChoiceRow, choicesOf, IconButton, Spinner, useStoredChoice } from '@/ui/shell/kit'
import { useKept } from '@/ui/shell/store'
import { globalToast } from '@/ui/shell/toast'
import { useClip } from '../panel/ClipContext'
import { levelsDuring, moveWithSound } from './heardParts'
import { type SoundRange, usualRange } from './soundRange'

const BANDS = choicesOf({
  amplitude: 'Amplitude (alle)',
  bass: 'Bass (20-250 Hz)',
  mid: 'Mid (250-4000 Hz)',
  treble: 'Treble (4000-20000 Hz)',
  all: 'Legacy (alle)',
})
const PROPERTIES = clipPropertiesOf('place', 'opacity').map((value) => ({
  value,
  label: clipPropertyLabel(value),
}))

/** Lets a property of the clip move with a sound. */
export function AudioToKeyframesSection() {
  const { clip } = useClip()
  const { getState } = useEditor()
  const fps = useEditorSelector((state) => state.fps || 30)
  // Without a choice of the user, the first unmuted audio clip on an audible track names the
  // sound, in the order of tracks and then of clips.
  const used = useEditorSelector(
    ({ tracks }) =>
      tracks
        .flatMap((track) => (isTrackAudible(track, tracks) ? track.clips : []))
        .find(({ type, audio }) => type === 'audio' && !audio?.muted)?.mediaId,
  )
  const [chosen, setChosen] = useKept<string | null>(`${clip.id} sound`, null)
  const [{ value: band }, setBand] = useStoredChoice('zq_sound_band', BANDS)
  const [property, setProperty] = useKept<ClipPropertyName>(`${clip.id} sound moves`, 'scale')
  /** Those that the user has set: each property has its own. */
  const [ranges, setRanges] = useKept<Record<string, SoundRange>>(`${clip.id} sound ranges`, {})
  // Setting one end stores both. If the usual range is 100 to 120 and the maximum becomes 150,
  // then 100 and 150 are kept, and the minimum no longer follows the clip.
  const range = ranges[property] ?? usualRange(clip, property)
  const setRange = (key: keyof SoundRange) => (value: number) =>
    setRanges({ ...ranges, [property]: { ...range, [key]: value } })
  // The same key starts the work and is watched for the spinner, so a run on one clip leaves the
  // button of another usable.
  const work = `keys|${clip.id}`
  const isBusy = useLastingWork(work) !== null
  // A chosen sound that is gone from the media does not fall back to the used one: there is no
  // item then, and the button is disabled.
  const item = useEditorSelector(({ media }) => media.find(({ id }) => id === (chosen ?? used)))

  const run = async () => {
    if (!item) return
    // Fetched before the wait, because another project may be current by the time the levels are
    // there.
    const project = compositionWith(currentProject.get()!, clip.id)
    const files = new ExtractedSounds(44_100)
    try {
      const { tracks } = withNestsOpen(getState())
      const levels = await workOn(work, () => levelsDuring(files, clip, item, { tracks, fps, band }))
      if (!levels) return
      const keyframes = audioKeyframes(levels, fps, range.minimum, range.maximum)
      // One keyframe alone moves nothing, so the clip is left as it was and a message says why.
      if (keyframes.length < 2) return globalToast.info(`„${item.name}“ ist hier überall gleich laut.`)
      // The tracks are read after the wait, while the clip is the one from the click: it may have
      // been cut in the meantime, and its pieces must be found in the present state.
      project.apply(moveWithSound(project.state().tracks, clip, property, keyframes))
    } catch (error) {
      console.error('Audio to Keyframes conversion failed:', error)
      globalToast.error(`„${item.name}“ konnte nicht gelesen werden: ${(error as Error).message}`)
    } finally {
      // Runs on each way out of the block, also after the early returns and after an error.
      void files.close()
    }
  }
  const [min, max] = CLIP_PROPERTIES[property].range
  const number = (key: keyof SoundRange, label: string) => (
    <NumberRow {...{ label, min, max }} value={range[key]} onChange={setRange(key)} />
  )
  return (
    <FixedSection
      title="Audio to Keyframes"
      icon="audio"
      actions={
        <>
          <AudioButton chosen={item} onChoose={setChosen} />
          {isBusy ? (
            <span title="Audio wird analysiert…" className="flex size-7 items-center justify-center">
              <Spinner size={14} />
            </span>
          ) : (
            <IconButton
              icon="play"
              size="xs"
              aria-label="Keyframes erzeugen"
              title={item ? 'Keyframes erzeugen' : 'Zuerst Audio wählen (Note-Symbol)'}
              disabled={!item}
              onClick={() => void run()}
            />
          )}
        </>
      }
    >
      <ChoiceRow label="Frequenz" value={band} options={BANDS} onChange={setBand} />
      <ChoiceRow label="Eigenschaft" value={property} options={PROPERTIES} onChange={setProperty} />
      {number('minimum', 'Minimalwert')}
      {number('maximum', 'Maximalwert')}
    </FixedSection>
  )
}
