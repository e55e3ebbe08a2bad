import { generateId } from '@/common/basics'
import { actionWith, changedAlone, type EditorAction, isHeld } from '@/common/editing'
import { nextNumbered } from '@/common/names'
import {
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
import { isOver, topFor } from './lay'
import { heardAsMade, levelIn, loudnessOf } from './levels'
import { despiteLocks, ending } from './look'
import { removing } from './old'
import { clipsOfPart, songsBeyond } from './parts'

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
      !other.automationKeyframes?.volume?.length &&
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
      const top = track.type === 'video' ? topFor(track.name, now.tracks) : above
      const position = isSound(track) ? now.tracks.length : Math.min(above, top)
      const { volume } = film.trackControls[track.id] ?? {}
      add(actionWith('ADD_TRACK', { track: { ...track, id, name, clips }, position }))
      if (volume !== undefined) add(actionWith('SET_TRACK_VOLUME', { trackId: id, volume }))
    }
    if (!isSound(track)) above = now.tracks.findIndex((one) => one.id === id)
  }
  const pairs = film.linkedPairs.filter(({ videoClipId }) => !staying.has(videoClipId))
  for (const { videoClipId: clipId1, audioClipId: clipId2 } of pairs)
    add(actionWith('LINK_CLIPS', { clipId1, clipId2 }))

  for (const { id: markerId, time } of film.markers)
    if (was.markers.find(({ id }) => id === markerId)?.time !== time)
      add(actionWith('UPDATE_MARKER', { markerId, updates: { time: time + begins } }))

  add(...heardAsMade(now, loudnessOf(film), before.length > 0 ? undefined : begins))
  if (main.hidden) add(actionWith('UPDATE_TRACK', { trackId: main.id, updates: { hidden: false } }))
  return { actions, names, begins }
}
