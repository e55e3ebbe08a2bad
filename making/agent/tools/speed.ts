import { allClips, isAtSameTime, isEndless } from '@/common/editing'
import { leadsFilm } from '@/common/project'
import { DEFAULT_SPEED, MIN_SPEED_RATE, playedSourceLength, speedAdjustedDuration } from '@/common/speed'
import type { AgentTool } from '../types'
import { clampToRange, clipNamed, listed, refuse, withWarnings } from './input'
import { cutTakes } from './takes'

/** From here on, models mean percent when hardly anything would be left to see. */
const LIKELY_PERCENT = 10
const LEAST_SEEN_S = 0.5

export const setSpeed: AgentTool = {
  name: 'set_speed',
  description: `Constant playback speed of a video, audio or precomp clip (Eigenschaften › Geschwindigkeit). rate 1 = normal, 2 = twice as fast (half as long), 0.5 = slow motion; ${MIN_SPEED_RATE} or more, no upper limit. The clip's length changes; on the main track later clips move to stay gapless, on other tracks they make room for a longer one.`,
  input: {
    clip_id: { type: 'string' },
    rate: { type: 'number', isShare: true },
    keep_pitch: {
      type: 'boolean',
      description: 'Keep the audio pitch when the speed changes: true where people speak.',
    },
  },
  required: ['clip_id', 'rate'],
  changes: true,
  run(project, { clip_id: clipId, rate: wanted, keep_pitch: keepPitch }) {
    const state = project.state()
    const { clip, track } = clipNamed(state, clipId)
    if (isEndless(clip))
      refuse(`clip ${clipId} is a ${clip.type} clip — speed applies to video, audio and precomp clips`)
    if (wanted < 0) refuse('only the user plays backwards (Eigenschaften › Geschwindigkeit › Rückwärts)')
    if (wanted === 0) refuse('rate must be more than 0 — run_command clip.freezeFrame holds a picture')
    const notes: string[] = []
    const picture = state.linkedPairs.find(({ audioClipId }) => audioClipId === clipId)?.videoClipId
    if (picture)
      notes.push(
        `it is the sound of ${picture}, which keeps its pace: set_speed that clip to change both together`,
      )
    const beside = allClips(state.tracks).filter(
      (other) => other.type === 'video' && other !== clip && isAtSameTime(other, clip),
    )
    if (clip.type === 'video' && beside.length > 0 && !leadsFilm(track))
      notes.push(
        `${listed(beside.map(({ id }) => id))} played together with it and kept the old pace: set_speed that to ${wanted}, too, unless the user wants this clip alone`,
      )
    const rate = clampToRange(wanted, 'rate', { min: MIN_SPEED_RATE }, notes)
    const present = clip.speed ?? DEFAULT_SPEED
    if (present.mode && present.mode !== 'standard')
      notes.push(`the clip had a ${present.mode} speed; it is now a constant speed`)
    const audio = {
      ...DEFAULT_SPEED.audio!,
      ...present.audio,
      ...(typeof keepPitch === 'boolean' && { keepPitch }),
    }
    const speed = { ...DEFAULT_SPEED, ...present, mode: 'standard' as const, rate, audio }
    const duration = Number(speedAdjustedDuration(playedSourceLength(clip), speed).toFixed(3))
    if (rate >= LIKELY_PERCENT && duration < LEAST_SEEN_S)
      refuse(
        `rate ${rate} would leave ${duration}s of the clip — 2 is twice as fast, 0.5 half as fast, and percent are written as "${rate}%"`,
      )
    project.apply([
      ...cutTakes(state, clip, track, clip.start),
      { type: 'UPDATE_CLIP_SPEED', payload: { clipId, speed } },
      { type: 'CLEANUP_TRACK_OVERLAPS', payload: { trackId: track.id } },
    ])
    return {
      clipId,
      rate,
      keep_pitch: audio.keepPitch,
      duration,
      previous_duration: clip.duration,
      ...withWarnings(notes),
    }
  },
}
