import { useState } from 'react'
import { AUDIO_ROLES, clipAudioOf, loudnessGainOffset, withAudioEffect } from '@/common/audio'
import { compositionOf, type EditorAction, piecesOfTake, soundBeside } from '@/common/editing'
import { clipById } from '@/common/editing/effects'
import {
  DEFAULT_LOUDNESS_TARGET,
  type EditorState,
  type EssentialSoundType,
  selectedClipIdsOf,
  type TimelineClip,
} from '@/common/project'
import { shallowEqual } from '@/common/store'
import { currentProject } from '@/making/world/projects'
import { FixedSection } from '@/ui/editor/kit'
import { useEditor, useEditorSelector } from '@/ui/editor/state'
import { Button, ErrorBanner, SegmentedControl, Toggle } from '@/ui/shell/kit'
import { canMeasureClip, measureClipLoudness } from './loudness'
import { useHeardClip } from './useClipAudio'

/** What is heard of the selected clips, in the order of the timeline: the sound of a film may lie beside it. */
function selectedAudioClips(state: EditorState): TimelineClip[] {
  const chosen = new Set(selectedClipIdsOf(state))
  const clips = state.tracks.flatMap(({ type, clips }) =>
    clips.filter(
      (clip) => chosen.has(clip.id) && (type === 'audio' || clip.type === 'audio' || clip.type === 'video'),
    ),
  )
  return [...new Set(clips.map((clip) => soundBeside(state, clip) ?? clip))]
}

const decibels = (value: number) => `${value > 0 ? '+' : ''}${value.toFixed(1)} dB`

interface AutoLevel {
  enabled?: boolean
  measuredLUFS?: number
  targetLUFS?: number
  offsetDb?: number
}

/** Whether the clip stays clearly below its target since its loudest moments reach the limit. */
const isHeldByPeaks = ({ measuredLUFS = 0, offsetDb, targetLUFS }: AutoLevel) =>
  offsetDb !== undefined && targetLUFS !== undefined && targetLUFS - measuredLUFS - offsetDb >= 1

/** What the selected clips are in the mix, and how loud they are made. */
export function ClipTypeSection() {
  const { apply, getState } = useEditor()
  const clip = useHeardClip()
  const clips = useEditorSelector(selectedAudioClips, shallowEqual)
  const media = useEditorSelector((state) => state.media)
  const stored = useEditorSelector((state) => state.loudnessTarget)
  const [busy, setBusy] = useState(false)
  const [error, setError] = useState<string | null>(null)
  if (clips.length === 0) return null

  const target = { ...DEFAULT_LOUDNESS_TARGET, ...stored }
  const mediaOf = (clip: TimelineClip) => media.find(({ id }) => id === clip.mediaId)
  const types = new Set(clips.map(({ essentialSoundType }) => essentialSoundType ?? null))
  const current = types.size === 1 ? [...types][0]! : null
  const shown = clips.find(({ id }) => id === clip.id) ?? clips[0]!
  const level = shown.audio?.effects?.autoLevel as AutoLevel | undefined

  const setType = (soundType: EssentialSoundType | null) => {
    const role = AUDIO_ROLES.find(({ value }) => value === soundType)
    const props = { isSpeech: role?.isSpeech ?? false, isDuckable: role?.isDuckable ?? false }
    apply(
      clips.flatMap(({ id: clipId }): EditorAction[] => [
        { type: 'SET_ESSENTIAL_SOUND_TYPE', payload: { clipId, soundType, ...(role && { effects: {} }) } },
        { type: 'UPDATE_CLIP_PROPS', payload: { clipId, props } },
      ]),
    )
  }
  const setLevel = (
    state: EditorState,
    clipId: string,
    autoLevel: Record<string, unknown>,
  ): EditorAction[] => {
    const clip = clipById(state, clipId)
    const audio = clip && withAudioEffect(clipAudioOf(clip), 'autoLevel', autoLevel)
    return clip ? [{ type: 'UPDATE_CLIP_AUDIO', payload: { clipId, audio: audio ?? {} } }] : []
  }
  const match = async () => {
    setBusy(true)
    setError(null)
    // Measuring takes a while, in which the clips may have changed and another composition been opened.
    const film = compositionOf(currentProject.get()!)
    const failures: string[] = []
    const measurements: [clip: TimelineClip, autoLevel: AutoLevel & Record<string, unknown>][] = []
    for (const clip of clips) {
      try {
        const item = mediaOf(clip)
        if (!item || !canMeasureClip(clip, item)) throw new Error('keine lokale Datei mit Ton')
        const measured = await measureClipLoudness(clip, item)
        if (!Number.isFinite(measured.integrated)) throw new Error('Clip ist stumm')
        const { integrated, truePeakDb } = measured
        const gain = loudnessGainOffset(integrated, truePeakDb, target.targetLUFS, target.truePeakLimit)
        const level = {
          enabled: true,
          targetLUFS: target.targetLUFS,
          maxPeak: target.truePeakLimit,
          measuredLUFS: measured.integrated,
          offsetDb: Math.round(gain * 10) / 10,
        }
        measurements.push([clip, level])
      } catch (reason) {
        failures.push(`${clip.title || clip.name || clip.id}: ${(reason as Error).message}`)
      }
    }
    const now = film.state()
    const actions = measurements.flatMap(([measured, level]) =>
      piecesOfTake(now.tracks, measured).flatMap(({ clip }) => setLevel(now, clip.id, level)),
    )
    if (actions.length) film.apply(actions)
    setError(failures.join(' · ') || null)
    setBusy(false)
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
        <Button
          size="xs"
          variant="secondary"
          loading={busy}
          disabled={!clips.some((clip) => canMeasureClip(clip, mediaOf(clip)))}
          title="Clip messen und Gain zum Ziel setzen"
          onClick={match}
        >
          Lautheit angleichen
        </Button>
      </div>
      {level?.measuredLUFS !== undefined && (
        <>
          <p className="text-[11px] text-muted">
            Gemessen {level.measuredLUFS.toFixed(1)} LUFS
            {level.offsetDb !== undefined && ` · Gain ${decibels(level.offsetDb)}`}
          </p>
          {isHeldByPeaks(level) && (
            <p className="text-[11px] text-muted">Lauter geht es nicht, ohne dass die Spitzen übersteuern.</p>
          )}
          <Toggle
            label={<span className="text-muted text-xs">Ausgleich aktiv</span>}
            ariaLabel="Ausgleich aktiv"
            checked={Boolean(level.enabled)}
            onChange={(enabled) => apply(clips.flatMap(({ id }) => setLevel(getState(), id, { enabled })))}
          />
        </>
      )}
      <ErrorBanner error={error} onDismiss={() => setError(null)} />
    </FixedSection>
  )
}
