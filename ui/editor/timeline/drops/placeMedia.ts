import { type EditorAction, layClip, placeClip } from '@/common/editing'
import {
  CUT_TOLERANCE_S,
  clipEnd,
  type EditorState,
  holdsSounds,
  inSight,
  isMainTrack,
  isOpenTrack,
  type MediaItem,
  nextTrack,
  playsOn,
  type TimelineClip,
  type TimelineTrack,
  trackEnd,
} from '@/common/project'
import { onFrame } from '@/common/time'
import { clipOfMedium, placeMedium } from '@/common/timeline'
import type { EditorContextValue } from '@/ui/editor/state'
import type { Landing } from '../gestures/drag'
import { findClip } from '../selection'

/** Drops land on half seconds while snapping is on, or on the frame next to them. */
export const snappedDropTime = (time: number, snapping: boolean, fps?: number) =>
  snapping ? onFrame(Math.round(time * 2) / 2, fps) : time

/** What was dropped is what the next keys mean. */
function addClip(place: Parameters<typeof layClip>[0], media: MediaItem, start: number): EditorAction[] {
  const clip = clipOfMedium(media, start)
  return [...layClip(place, clip), { type: 'SELECT_CLIP', payload: clip.id }]
}

/** Where a clip comes to lie on a track, among what is there. */
const startAmong = (track: TimelineTrack, clip: TimelineClip) =>
  placeClip(track, clip).clips.find(({ id }) => id === clip.id)!.start

/** At its time or behind the clip that it was dropped on, not behind a song of minutes or what comes later. */
function landsNear(track: TimelineTrack, clip: TimelineClip): boolean {
  const start = startAmong(track, clip)
  if (start <= clip.start) return true
  const before = track.clips.filter((other) => other.start <= clip.start)
  // Below the picture that it was dropped on, another one would not be seen.
  if (clip.type !== 'audio') return before.some((other) => clipEnd(other) > clip.start + CUT_TOLERANCE_S)
  const isBehindOne = before.some((other) => Math.abs(clipEnd(other) - start) < CUT_TOLERANCE_S)
  return isBehindOne && start - clip.start < clip.duration
}

/** Edits that put a medium on the track where it was dropped, or null where it can't go. */
export function mediaDropActions(
  state: EditorState,
  media: MediaItem,
  trackId: string,
  time: number,
): EditorAction[] | null {
  const track = state.tracks.find(({ id }) => id === trackId)
  if (!track || (holdsSounds(track) && media.type !== 'audio')) return null
  const start = snappedDropTime(time, state.snapping, state.fps)
  const isHome = playsOn(track, media) && !track.isMainAudioTrack
  const place = { track, isNew: false }
  if (isHome && isMainTrack(track)) return addClip(place, media, trackEnd(track))
  if (isHome && landsNear(track, clipOfMedium(media, start))) return addClip(place, media, start)
  return media.type === 'audio'
    ? soundActions(state, media, start)
    : pictureActions(state, media, track, start)
}

/** Puts media one behind the other, from a time on, and chooses them; answers whether any could go there. */
export function placeInARow(
  editor: Pick<EditorContextValue, 'getState' | 'apply' | 'zoom'>,
  items: readonly MediaItem[],
  trackId: string,
  start: number,
): boolean {
  const placed: TimelineClip[] = []
  for (const item of items) {
    const last = placed.at(-1)
    const state = { ...editor.getState(), snapping: false }
    const actions = mediaDropActions(state, item, trackId, last ? clipEnd(last) : start)
    if (!actions) continue
    editor.apply(actions)
    const { tracks, selectedClipId } = editor.getState()
    const found = findClip(tracks, selectedClipId)
    if (found) placed.push(found.clip)
  }
  if (!placed[0]) return false
  editor.apply([{ type: 'SELECT_CLIPS', payload: placed.map(({ id }) => id) }])
  // Without room where they were meant to lie they come further back.
  editor.zoom.bringIntoView(placed[0].start)
  return true
}

/** The stretch that a medium held over a track would take; null where it gets a track of its own or can't go. */
export function landingOfMedium(
  state: EditorState,
  media: MediaItem,
  trackId: string,
  time: number,
): Landing | null {
  const [action] = mediaDropActions(state, media, trackId, Math.max(0, time)) ?? []
  if (action?.type !== 'ADD_CLIP_TO_TRACK') return null
  const { trackId: landsOn, clip: dropped } = action.payload
  const track = state.tracks.find(({ id }) => id === landsOn)
  if (!track) return null
  return { trackId: track.id, start: startAmong(track, dropped), duration: dropped.duration }
}

const hasRoom = (track: TimelineTrack, clip: TimelineClip) => startAmong(track, clip) === clip.start

/** Sounds lie neither among pictures nor on the track that only shows what is heard of them, but on one with room. */
function soundActions(state: EditorState, media: MediaItem, start: number): EditorAction[] {
  const sound = clipOfMedium(media, start)
  const place = placeMedium(state, 'audio', start, sound.duration, sound)
  return addClip({ ...place, position: state.tracks.length }, media, start)
}

/** Without room, and among words and stickers, where films are silent, the next pictures below take them, or a new track. */
function pictureActions(
  state: EditorState,
  media: MediaItem,
  wanted: TimelineTrack,
  start: number,
): EditorAction[] {
  const clip = clipOfMedium(media, start)
  const position = state.tracks.indexOf(wanted) + 1
  const below = inSight(state.tracks.slice(position), state.shyMode).find(({ type }) => type === 'video')
  const isFree = below && !isMainTrack(below) && isOpenTrack(below) && hasRoom(below, clip)
  const track = isFree ? below : nextTrack(state.tracks, 'video')
  return addClip({ track, isNew: !isFree, position }, media, start)
}

/** Edits that put files dropped beside the lanes one after another at the end of the main track, or of a sound track. */
export function appendMediaActions(state: EditorState, media: MediaItem): EditorAction[] {
  const place = placeMedium(state, media.type === 'audio' ? 'audio' : 'video', 0)
  return addClip(place, media, place.start)
}
