/*
 * Sorts the chosen clips by kind of sound and brings them to the project's loudness target. Kind
 * and on/off switch are turned into editor actions and handed to `applyEach`, whereas `levelClips`
 * does the measuring itself and only reports how many clips failed. The name from `levelWork` ties
 * the button's spinner and the progress line to the same run. What was measured is read back from
 * each clip's `autoLevel` effect, without which the lower part stays hidden.
 */
import { AUDIO_ROLES } from '@/common/audio'
import { soundTypeActions } from '@/common/editing'
import {
  clipTypesThatAre,
  DEFAULT_LOUDNESS_TARGET,
  type EssentialSoundType,
  mediumOf,
} from '@/common/project'
import { CheckRow, FixedSection, LastingWork } from '@/ui/editor/kit'
import { useEditor, useEditorSelector, useLastingWork } from '@/ui/editor/state'
import { SegmentedControl, SmallButton } from '@/ui/shell/kit'
import { globalToast } from '@/ui/shell/toast'
import { useClip } from '../panel/ClipContext'
import { useChosenClips } from '../panel/chosenClips'
import {
  type AutoLevel,
  canMeasureClip,
  HELD_BY_PEAKS,
  isHeldByPeaks,
  levelAction,
  levelClips,
  levelWork,
  stopLevelling,
} from './levelClips'
import { heardWith } from './useClipAudio'

const SOUNDS = clipTypesThatAre('medium', 'heard')

/**
 * `toFixed` brings the minus but no plus, so that is put in front: 3 gives "+3.0 dB", -2.5 gives
 * "-2.5 dB" and 0 gives "0.0 dB".
 */
const decibels = (value: number) => `${value > 0 ? '+' : ''}${value.toFixed(1)} dB`

export function ClipTypeSection() {
  const { getState } = useEditor()
  const { applyEach } = useClip()
  const { clip, clips } = useChosenClips(SOUNDS, heardWith)
  const media = useEditorSelector((state) => state.media)
  const stored = useEditorSelector((state) => state.loudnessTarget)
  const work = levelWork(clips)
  const isMeasured = useLastingWork(work) !== null

  // What the project has stored goes over the defaults field by field, so a target with only one
  // of its values set still gets the other.
  const target = { ...DEFAULT_LOUDNESS_TARGET, ...stored }
  // A clip without a type counts as `null`, a kind of its own: one with a type beside one without
  // makes two entries and brings up the note about different types.
  const types = new Set(clips.map(({ essentialSoundType }) => essentialSoundType ?? null))
  // `null` stands for two cases: clips that all lack a type, and clips that differ. Either way no
  // type is shown as chosen and the section counts as unchanged; `types.size` tells the two apart.
  const current = types.size === 1 ? [...types][0]! : null
  // The readout comes from this one clip, while the switch below writes to all clips in
  // `measured`.
  const level = clip.audio?.effects?.autoLevel as AutoLevel | undefined
  const measured = clips.filter(({ audio }) => audio?.effects?.autoLevel)

  const setType = (soundType: EssentialSoundType | null) => applyEach(soundTypeActions(clips, soundType))
  const match = async () => {
    const { targetLUFS, truePeakLimit: maxPeak } = target
    const { failures } = await levelClips(clips, { targetLUFS, maxPeak })
    if (failures) globalToast.error(`Nicht gemessen: ${failures}`)
  }

  return (
    <FixedSection
      title="Clip-Typ"
      icon="graphic_eq"
      hasChanges={current !== null}
      onReset={() => setType(null)}
    >
      <SegmentedControl
        ariaLabel="Audiotyp"
        value={current ?? ''}
        options={AUDIO_ROLES}
        onChange={(value) => setType(value as EssentialSoundType)}
        className="w-full"
      />
      {types.size > 1 && <p className="text-[11px] text-muted">Auswahl hat verschiedene Typen.</p>}
      <div className="flex items-center gap-2">
        <span
          title="Projektziel — im Mixer einstellbar"
          className="min-w-0 flex-1 truncate text-[11px] text-muted"
        >
          Ziel {target.targetLUFS} LUFS · {target.truePeakLimit} dBTP
        </span>
        <SmallButton
          loading={isMeasured}
          disabled={!clips.some((clip) => canMeasureClip(clip, mediumOf(clip, media)))}
          title="Clip messen und Gain zum Ziel setzen"
          onClick={match}
        >
          Lautheit angleichen
        </SmallButton>
      </div>
      <LastingWork name={work} text="Lautheit wird gemessen…" />
      {level?.measuredLUFS !== undefined && (
        <>
          <p className="text-[11px] text-muted">
            Gemessen {level.measuredLUFS.toFixed(1)} LUFS
            {level.offsetDb !== undefined && ` · Gain ${decibels(level.offsetDb)}`}
          </p>
          {isHeldByPeaks(level) && <p className="text-[11px] text-muted">{HELD_BY_PEAKS}</p>}
          <CheckRow
            label="Ausgleich aktiv"
            checked={Boolean(level.enabled)}
            onChange={(enabled) => {
              // Has to come before the write, so that levelling still under way is told to stop
              // before the switch changes.
              stopLevelling(clips)
              // The state is fetched at the click, not taken from the last render. All actions are
              // worked out before the first is applied, so none of them sees the effect of
              // another. Clips without an `autoLevel` effect are left out.
              applyEach(measured.flatMap(({ id }) => levelAction(getState(), id, { enabled })))
            }}
          />
        </>
      )}
    </FixedSection>
  )
}
