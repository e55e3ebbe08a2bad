import { clipAudioOf, drawnAt, levelledBy, volumeKeyframesOf } from '@/common/audio'
import { clamp, numberOr } from '@/common/basics'
import { actionWith, type EditorAction, soundsMeant } from '@/common/editing'
import { clipIs, type EditorState, findClip, selectedClipIdsOf, type TimelineClip } from '@/common/project'
import { dbToVolumePercent, volumePercentToDb } from './rules'

/** What is heard of the chosen clips: for a picture whose sound lies beside it, that one, or a recorder's. */
export function heardClips(state: EditorState): TimelineClip[] {
  const chosen = selectedClipIdsOf(state).flatMap((id) => findClip(state.tracks, id)?.clip ?? [])
  const silent = new Set(state.media.flatMap(({ id, hasAudio }) => (hasAudio === false ? id : [])))
  const heard = chosen.filter((clip) => clipIs(clip, 'heard') && !silent.has(clip.mediaId ?? ''))
  return [...new Set(heard.flatMap((clip) => soundsMeant(state, clip)))]
}

/** How loud a clip is set to be, in percent; where its volume is drawn, at its loudest. */
export function setVolumeOf(clip: TimelineClip): number {
  const drawn = volumeKeyframesOf(clip).map(({ value }) => numberOr(value, 100))
  return drawn.length > 0 ? Math.max(0, ...drawn) : (clipAudioOf(clip).volume ?? 100)
}

/** The edits that make a clip so loud. A drawn volume keeps its shape; lowered music has it drawn anew by the one beneath. */
export function volumeActions(clip: TimelineClip, volume: number): EditorAction[] {
  const [keyframes, audio] = [drawnAt(clip, volume), clipAudioOf(clip)]
  const beneath = Math.min(LOUDEST, volume * ((audio.volume ?? 100) / (setVolumeOf(clip) || 100) || 1))
  const set = actionWith('UPDATE_CLIP_AUDIO', { clipId: clip.id, audio: { ...audio, volume: beneath } })
  const drawn = actionWith('SET_KEYFRAMES', { clipId: clip.id, property: 'volume', keyframes })
  return keyframes.length === 0 ? [set] : clip.props?.lowUnder ? [set, drawn] : [drawn]
}

export const gainOf = (clip: TimelineClip): number => volumePercentToDb(setVolumeOf(clip)) + levelledBy(clip)

const volumeFor = (clip: TimelineClip, gain: number) => dbToVolumePercent(gain - levelledBy(clip))
const LOUDEST = 400

/** Whether a clip can't get that loud by its volume alone. */
export const isBeyond = (clip: TimelineClip, gain: number) => volumeFor(clip, gain) > LOUDEST + 1

/** The edits that give a clip a gain in decibels: at 0 it is as loud as it was recorded, also after it was levelled. */
export const gainActions = (clip: TimelineClip, gain: number): EditorAction[] =>
  volumeActions(clip, clamp(volumeFor(clip, gain), 0, LOUDEST))
