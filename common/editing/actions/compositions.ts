import { anyTrackSolo } from '@/common/audio'
import { clamp, generateId, pick } from '@/common/basics'
import {
  type Composition,
  clipEnd,
  clipFieldsWhere,
  clipsOfFilm,
  defaultTracks,
  type EditorState,
  emptyTrack,
  holdsSounds,
  inTimeOrder,
  isDrawn,
  isRemapped,
  type LinkedPair,
  leadsFilm,
  MAIN_COMPOSITION_ID,
  multicamAngles,
  SEAM_S,
  type TimelineClip,
  type TimelineTrack,
  withOpen,
} from '@/common/project'
import { sourceTimeAt } from '@/common/timeline'
import { aheadOf } from '../along/sounds/beside'
import { dissolvedTrack, muteAs } from '../ops/asLoud'
import { copyClips } from '../ops/copy'
import { allClips, changeEntry, findClip, mapClipsEverywhere, withEntry, withPart } from '../ops/find'
import { hasComposition } from '../ops/inComposition'
import { carryOver, nearest } from '../ops/links'
import { calledAnew } from '../ops/namesInCode'
import { withTiesOf } from '../ops/nesting'
import { MOST_LEVELS, shownBy } from '../ops/openScenes'
import { placeClip } from '../ops/place'
import { isFreeAmong } from '../ops/ripple'
import { areMixedAlike } from '../ops/sound'
import { canSpread, spreadOver } from '../ops/spread'
import { looking, placing, silent, step } from '../reducer/definition'
import { selectIds } from './selection'

const AT_START = clipFieldsWhere('of', 'start')
const AT_END = clipFieldsWhere('of', 'end')

interface Target {
  compositionId: string
}

function activate(state: EditorState, id: string): EditorState {
  if (!hasComposition(state, id) || state.activeCompositionId === id) return state
  const openCompositionIds = state.openCompositionIds.includes(id)
    ? state.openCompositionIds
    : [...state.openCompositionIds, id]
  // What is chosen, heard alone or kept as pictures lies in the composition that is left.
  return {
    ...withOpen(selectIds(state, []), id),
    openCompositionIds,
    lastCompositionId: id,
    soloClipId: null,
    soloEditClipId: null,
    ramPreviewRange: null,
    ...(state.multicamRecording?.active && {
      multicamRecording: { ...state.multicamRecording, active: false },
    }),
  }
}

function create(state: EditorState, { id, name }: { id: string; name: string }): EditorState {
  const composition: Composition = {
    id,
    name,
    tracks: defaultTracks().map((track) => ({ ...track, id: `${id}-${track.id}` })),
    duration: 0,
    resolution: { width: state.canvasSettings.width, height: state.canvasSettings.height },
    frameRate: state.fps,
    backgroundColor: 'transparent',
  }
  return hasComposition(state, id) ? state : withEntry(state, 'compositions', composition)
}

/** On the way down to the one that is left it goes back there; anywhere else a new way begins. */
function goTo(state: EditorState, id: string): EditorState {
  const next = activate(state, id)
  if (next === state) return state
  const level = state.compositionStack.indexOf(id)
  return { ...next, compositionStack: state.compositionStack.slice(0, Math.max(0, level)) }
}

function remove(state: EditorState, { compositionId }: Target): EditorState {
  if (compositionId === MAIN_COMPOSITION_ID || !hasComposition(state, compositionId)) return state
  const left = state.activeCompositionId === compositionId ? goTo(state, MAIN_COMPOSITION_ID) : state
  const isOther = (id: string) => id !== compositionId
  const gone = left.compositions.find(({ id }) => id === compositionId)!
  return {
    ...carryOver(left, new Map(allClips(gone.tracks).map(({ id }) => [id, []]))),
    compositions: left.compositions.filter((composition) => isOther(composition.id)),
    openCompositionIds: left.openCompositionIds.filter(isOther),
    compositionStack: left.compositionStack.filter(isOther),
  }
}

/** Closing the tab in front shows its neighbour. That of the film stays: it is the way back. */
function closeTab(state: EditorState, { compositionId }: Target): EditorState {
  if (compositionId === MAIN_COMPOSITION_ID) return state
  const index = state.openCompositionIds.indexOf(compositionId)
  const openCompositionIds = state.openCompositionIds.filter((id) => id !== compositionId)
  if (index < 0 || !openCompositionIds.length) return state
  const neighbour = openCompositionIds[Math.max(0, index - 1)]!
  const next = state.activeCompositionId === compositionId ? goTo(state, neighbour) : state
  return { ...next, openCompositionIds }
}

/** Clips that take the place of one: the outermost go over into its neighbours as it did. */
function withEdgesOf(whole: TimelineClip, clips: TimelineClip[]): TimelineClip[] {
  const ordered = inTimeOrder(clips)
  const [first, last] = [ordered[0], ordered.at(-1)]
  const starts = first && Math.abs(first.start - whole.start) < SEAM_S
  const ends = last && Math.abs(clipEnd(last) - clipEnd(whole)) < SEAM_S
  const edges = (names: typeof AT_START | typeof AT_END) =>
    pick(
      whole,
      names.filter((name) => whole[name]),
    )
  return clips.map((clip) => ({
    ...clip,
    ...(clip === first && starts && edges(AT_START)),
    ...(clip === last && ends && edges(AT_END)),
  }))
}

function withNewNames(state: EditorState, composition: Composition): EditorState {
  const clips = allClips(composition.tracks)
  const old = new Set(clips.map(({ id }) => id))
  const renamed = copyClips(state, clips)
  const copies = renamed.clips.values()
  const tracks = composition.tracks.map((track) => ({
    ...track,
    clips: track.clips.map(() => copies.next().value!),
  }))
  const others = state.linkedPairs.filter((pair) => !old.has(pair.videoClipId) && !old.has(pair.audioClipId))
  return {
    ...state,
    compositions: state.compositions.map((other) => (other === composition ? { ...other, tracks } : other)),
    linkedPairs: [...others, ...renamed.linkedPairs],
  }
}

/** Parts of a clip in which its speed is looked at, and how far it may be off for roundings, in seconds. */
const COURSE_PARTS = 32
const COURSE_TOLERANCE = 0.005

/** Where in its composition a clip begins and how fast it runs through it; null when that changes on the way. */
function evenCourseOf(clip: TimelineClip): { offset: number; rate: number } | null {
  const { duration, timeRemap } = clip
  const offset = sourceTimeAt(clip, 0)
  const rate = (sourceTimeAt(clip, duration) - offset) / duration
  const turns = isRemapped(clip) ? timeRemap!.keyframes.map(({ time }) => clamp(time, 0, duration)) : []
  const times = [...turns, ...Array.from({ length: COURSE_PARTS }, (_, i) => (i * duration) / COURSE_PARTS)]
  const isEven = times.every(
    (time) => Math.abs(sourceTimeAt(clip, time) - offset - time * rate) < COURSE_TOLERANCE,
  )
  return rate > 0 && isEven ? { offset, rate } : null
}

/**
 * Lays the clips of a nested composition into the timeline, where the clip showed them, and as they looked in it. Masks,
 * keyframes and animations are of the whole: with these it stays one.
 */
function flatten(state: EditorState, { clipId, trackId }: { clipId: string; trackId?: string }): EditorState {
  const found = findClip(state.tracks, clipId, trackId)
  const composition = state.compositions.find(({ id }) => id === found?.clip.compositionId)
  if (!found || !composition) return state
  const { clip, track: home } = found
  const course = evenCourseOf(clip)
  if (!course) return state
  const { offset, rate } = course
  const timeOutside = (time: number) => clip.start + (time - offset) / rate
  const shown = (inner: TimelineClip) =>
    shownBy(clip, inner, offset, rate).map((piece) => withTiesOf(clip, piece))
  const isCut = composition.tracks.some((track) => track.isMulticamOutput)
  const cameras = isCut ? multicamAngles(composition.tracks) : []
  const pieces = composition.tracks.map((track) =>
    cameras.includes(track) ? [] : track.clips.flatMap(shown),
  )
  // What they name, such as the clip that one follows, comes along. Work on clips that are shown nowhere else follows
  // them out: they keep their names, and those that stay behind get new ones.
  const isShownOnce = !clipsOfFilm(state).some(
    (other) => other.id !== clip.id && other.compositionId === composition.id,
  )
  const copied = copyClips(state, pieces.flat(), state.linkedPairs, isShownOnce ? (id) => id : undefined)
  if (!canSpread(clip, copied.clips, state)) return state
  const ids = new Set(copied.clips.map(({ id }) => id))
  const copies = copied.clips
    .map((copy) => spreadOver(clip, copy, state, ids.has(copy.parentClipId ?? '')))
    .values()
  const layers = composition.tracks
    .map((track, index) => {
      const clips = pieces[index]!.map(() => copies.next().value!)
      return leadsFilm(track)
        ? { ...track, isMulticamOutput: undefined, muted: false, clips: muteAs(track, clips) }
        : { ...track, clips }
    })
    .filter((track) => track.clips.length > 0)
  // The lowest picture layer takes the clip's own place, unless its track sounds or looks otherwise than its clips say;
  // the others come above it, sounds below everything.
  const pictures = layers.filter((track) => !holdsSounds(track))
  const lowest = pictures.findLast(isDrawn)
  const isAsBeside = !anyTrackSolo(composition.tracks, state.trackControls)
  const plain = emptyTrack({ id: '', name: '', type: 'video' })
  const base = lowest && isAsBeside && areMixedAlike(state, lowest, plain) ? lowest : undefined
  // Their own track may be free.
  const lowestClips = (base?.clips ?? []).map((copy) => (base!.locked ? { ...copy, locked: true } : copy))
  const trackControls = { ...state.trackControls }
  const fresh = (track: (typeof layers)[number]) => {
    const id = generateId('track')
    const own = state.trackControls[track.id]
    if (own) trackControls[id] = { ...own, solo: false }
    const name = track.name === 'Main Track' ? composition.name : track.name
    const heard = dissolvedTrack(state, track, composition.tracks, home, timeOutside)
    return { ...heard, id, name, isMainTrack: false, isMainAudioTrack: false }
  }
  const others = layers.filter((layer) => layer !== base).map(fresh)
  const emptied = { ...home, clips: home.clips.filter((other) => other !== clip) }
  const filled = withEdgesOf(clip, lowestClips).reduce(placeClip, emptied)
  // Each goes back among the others of its track, unless something lies there or between by now.
  const layBack = (all: TimelineTrack[], layer: TimelineTrack) => {
    const isSound = holdsSounds(layer)
    const at = isSound ? all.length : all.indexOf(filled)
    const isAlike = (track: TimelineTrack) => areMixedAlike({ ...state, trackControls }, track, layer)
    const own = all.findIndex(
      (track, i) =>
        i < at &&
        track.name === layer.name &&
        track.type === layer.type &&
        !(track.locked || layer.locked) &&
        (isAlike(track) || !(track.clips.length || track.isMainAudioTrack)) &&
        all
          .slice(i, isSound ? i + 1 : at)
          .every(({ clips }) => layer.clips.every((one) => isFreeAmong(clips, one))),
    )
    if (own < 0) return all.toSpliced(at, 0, layer)
    return all.with(own, isAlike(all[own]!) ? layer.clips.reduce(placeClip, all[own]!) : layer)
  }
  const tracks = state.tracks.map((track) => (track === home ? filled : track))
  const flat = {
    ...(isShownOnce ? withNewNames(state, composition) : state),
    tracks: others.reduce(layBack, tracks),
    trackControls,
  }
  // What belonged to the clip belongs to the films that it showed.
  const seen = pictures.flatMap((track) => track.clips)
  const films = seen.filter(({ type }) => type === 'video' || type === 'precomp')
  const carried = carryOver(flat, new Map([[clip.id, films.length ? films : seen]]))
  // A sound that went on beside the clip is that of one film, and of the pieces into which this was cut.
  const isOwn = ({ videoClipId, audioClipId }: LinkedPair) => {
    const film = films.find(({ id }) => id === videoClipId)
    const sound = film && findClip(carried.tracks, audioClipId)?.clip
    return !sound || Math.abs(aheadOf(film, sound) - aheadOf(nearest(sound, films) ?? film, sound)) < SEAM_S
  }
  return { ...carried, linkedPairs: [...carried.linkedPairs.filter(isOwn), ...copied.linkedPairs] }
}

/** A film with all that its compositions show on its own tracks, as far as it can lie there; locks hold nothing back. */
export function withNestsOpen(film: EditorState): EditorState {
  let open = film
  for (let level = 0; level < MOST_LEVELS; level++)
    for (const { id, type } of allClips(open.tracks))
      if (type === 'precomp') open = flatten(open, { clipId: id })
  return open
}

export const compositionActions = {
  CREATE_COMPOSITION: step(create, 'Komposition erstellen'),
  RENAME_COMPOSITION: step((state, { compositionId, name }: Target & { name: string }) => {
    const old = state.compositions.find(({ id }) => id === compositionId)?.name
    const renamed = changeEntry(state, 'compositions', compositionId, (found) => ({ ...found, name }))
    // Those that nobody has named otherwise.
    const isCalledSo = (clip: TimelineClip) => clip.compositionId === compositionId && clip.title === old
    // Of several with one name, code reads the first.
    const isRead = state.compositions.find((one) => one.name === old)?.id === compositionId
    const read = mapClipsEverywhere(renamed, calledAnew('comp', isRead ? old : undefined, name))
    return mapClipsEverywhere(read, (clip) => (isCalledSo(clip) ? { ...clip, title: name } : clip))
  }),
  DELETE_COMPOSITION: step(remove, 'Komposition löschen'),
  SET_ACTIVE_COMPOSITION: looking((state, { compositionId }: Target) => goTo(state, compositionId)),
  CLOSE_COMPOSITION_TAB: looking(closeTab, 'Komposition schließen'),
  OPEN_PRECOMP: looking((state, { compositionId }: Target) => {
    const entered = activate(state, compositionId)
    return entered === state
      ? state
      : { ...entered, compositionStack: [...state.compositionStack, state.activeCompositionId] }
  }, 'Komposition öffnen'),
  CLOSE_PRECOMP: looking((state) => {
    const parent = state.compositionStack.at(-1)
    return parent
      ? { ...activate(state, parent), compositionStack: state.compositionStack.slice(0, -1) }
      : state
  }, 'Komposition verlassen'),
  FLATTEN_COMPOSITION: placing(step(flatten, 'Komposition auflösen')),

  TOGGLE_PANCAKE_TIMELINE: silent((state) =>
    withPart(state, 'pancakeTimeline', { enabled: !state.pancakeTimeline.enabled }),
  ),
  SET_PANCAKE_SECONDARY_COMP: silent((state, secondary: Target | null) =>
    withPart(state, 'pancakeTimeline', { secondaryCompositionId: secondary?.compositionId ?? null }),
  ),
  SET_PANCAKE_SPLIT: silent((state, splitRatio: number) =>
    withPart(state, 'pancakeTimeline', { splitRatio }),
  ),
}
