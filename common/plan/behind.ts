import { gainThrough, isTrackAudible, trackGain } from '@/common/audio'
import { generateId } from '@/common/basics'
import { actionWith, changedAlone, type EditorAction, isHeld } from '@/common/editing'
import { nextNumbered } from '@/common/names'
import {
  clipIs,
  clipsById,
  type EditorState,
  inTimeOrder,
  isMainTrack,
  isOpenTrack,
  type TimelineClip,
  type TimelineTrack,
  trackEnd,
} from '@/common/project'
import type { Placed } from './draft'
import type { Films } from './films'
import { isOver, locking } from './lay'
import { despiteLocks, ending } from './look'
import { removing } from './old'
import { clipsOfPart, songsBeyond } from './parts'

/** What is left of the sounds of a track; that others are heard alone for a while is no matter. */
function levelIn({ tracks, trackControls }: EditorState, trackId: string): number {
  const track = tracks.find(({ id }) => id === trackId)!
  return isTrackAudible(track, tracks, trackControls, false) ? gainThrough(track, tracks, trackControls) : 0
}

/**
 * Lays the film that a plan has made behind the one in front of it, which stays as it is; answers when it begins, and what
 * its tracks are called there.
 */
export function filmBehind(state: EditorState, { earlier, film: was }: Films, film: EditorState) {
  const actions: EditorAction[] = []
  let now = state
  const add = (...more: readonly EditorAction[]) => {
    now = changedAlone(now, more)
    actions.push(...more)
  }
  const mainOf = ({ tracks }: EditorState) => tracks.find(isMainTrack)!
  const own = mainOf(film)
  const isAsBefore = (track: TimelineTrack) =>
    track === own ||
    (was.tracks.some(({ id }) => id === track.id) && levelIn(was, track.id) === levelIn(film, track.id))
  const [before, after] = [mainOf(was), own].map(({ clips }) => inTimeOrder([...clips])) as [
    TimelineClip[],
    TimelineClip[],
  ]
  const old = new Set(was.tracks.flatMap(({ clips }) => clips))
  // Shots behind a changed one move up when that goes.
  const isKept = (clip: TimelineClip, track: TimelineTrack) =>
    track === own
      ? after.slice(0, after.indexOf(clip) + 1).every((one, at) => one === before[at])
      : old.has(clip) && isAsBefore(track)
  const kept = film.tracks.flatMap((track) => track.clips.filter((clip) => isKept(clip, track)))
  const isEarlier = clipsById(earlier.tracks)
  const staying = new Set([...isEarlier.values(), ...kept].map(({ id }) => id))
  // Both have one ending, which is built anew behind them.
  const endings = new Set(clipsOfPart(earlier, 'ending').filter(({ runId }) => runId !== undefined))
  const placed = state.tracks.flatMap((track) => track.clips.map((clip) => ({ clip, track })))
  const isGone = ({ clip, track }: Placed) =>
    !staying.has(clip.id) || (endings.has(clip) && !isHeld(track, clip))
  add(...removing(placed.filter(isGone)))
  const main = mainOf(now)
  const begins = trackEnd({ clips: main.clips.filter(({ id }) => isEarlier.has(id)) })
  if (clipsOfPart(film, 'music').length > 0)
    for (const { clip, track } of songsBeyond(earlier))
      add(...despiteLocks(track, clip, ending({ ...clip, start: clip.start + begins }, begins)))

  const names = new Map<string, string>()
  const songs = new Set(clipsOfPart(now, 'music'))
  const isSound = ({ type }: TimelineTrack) => type === 'audio'
  let above = now.tracks.indexOf(main)
  const used = film.tracks.filter(({ clips }) => clips.length > 0)
  const [sounds, pictures] = [used.filter(isSound), used.filter((one) => !isSound(one))]
  for (const track of [...pictures.toReversed(), ...sounds]) {
    const clips = inTimeOrder(track.clips.filter((clip) => !isKept(clip, track))).map((clip) => ({
      ...clip,
      start: clip.start + begins,
    }))
    const isFree = (other: TimelineTrack, at: number) =>
      other.name === track.name &&
      other.type === track.type &&
      isOpenTrack(other) &&
      levelIn(now, other.id) === levelIn(film, track.id) &&
      (isSound(track) || at < above) &&
      !other.clips.some((one) => songs.has(one) || clips.some((clip) => isOver(one, clip)))
    const home = now.tracks.find(isAsBefore(track) ? ({ id }) => id === track.id : isFree)
    const isTaken = !home && now.tracks.some(({ name }) => name === track.name)
    const name = isTaken ? nextNumbered(track.name.replace(/ \d+$/, ''), now.tracks, 2) : track.name
    names.set(track.name, home?.name ?? name)
    const id = home?.id ?? generateId(`track_${track.type}`)
    if (home) add(...clips.map((clip) => actionWith('ADD_CLIP_TO_TRACK', { trackId: id, clip })))
    else {
      const position = isSound(track) ? now.tracks.length : above
      const { volume } = film.trackControls[track.id] ?? {}
      add(actionWith('ADD_TRACK', { track: { ...track, id, name, clips }, position }))
      if (volume !== undefined) add(actionWith('SET_TRACK_VOLUME', { trackId: id, volume }))
    }
    if (!isSound(track)) above = now.tracks.findIndex((one) => one.id === id)
  }
  const pairs = film.linkedPairs.filter(({ videoClipId }) => !staying.has(videoClipId))
  for (const { videoClipId: clipId1, audioClipId: clipId2 } of pairs)
    add(actionWith('LINK_CLIPS', { clipId1, clipId2 }))

  // They share faders: where these stood otherwise for one of them, clips are turned instead.
  const mixed = now
  const level = levelIn(film, own.id)
  if (levelIn(mixed, main.id) !== level) {
    for (const { id: trackId, muted } of now.tracks.filter(
      (one) => one.id === main.id || one.isMainAudioTrack,
    )) {
      if (trackGain(now.trackControls, trackId) !== 1)
        add(actionWith('SET_TRACK_VOLUME', { trackId, volume: 100 }))
      if (muted) add(actionWith('UPDATE_TRACK', { trackId, updates: { muted: false } }))
    }
    const isOwn = new Set(own.clips.map(({ id }) => id))
    for (const { id, clips } of mixed.tracks.filter((one) => !isSound(one)))
      for (const clip of clips.filter((one) => clipIs(one, 'heard'))) {
        const factor = (isOwn.has(clip.id) ? level : levelIn(mixed, id)) / (levelIn(now, id) || 1)
        const gain = (clip.audio?.clipGain ?? 100) * factor
        const turning = actionWith('SET_CLIP_GAIN', { clipId: clip.id, gain })
        const held = clip.locked ? [clip] : []
        if (factor !== 1) add(...locking(held, false), turning, ...locking(held, true))
      }
  }
  if (main.hidden) add(actionWith('UPDATE_TRACK', { trackId: main.id, updates: { hidden: false } }))
  return { actions, names, begins }
}
