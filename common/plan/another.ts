import { generateId } from '@/common/basics'
import { actionWith, changedAlone, type EditorAction, isHeld } from '@/common/editing'
import { nextNumbered } from '@/common/names'
import {
  clipIs,
  type EditorState,
  inTimeOrder,
  isMainTrack,
  isOpenTrack,
  type TimelineTrack,
  trackEnd,
} from '@/common/project'
import { mayBeNewCut } from './doubt'
import { Draft, type LoweringOptions } from './draft'
import { isOver, locking } from './lay'
import { despiteLocks, ending } from './look'
import { removing } from './old'
import { clipsOfPart, endOfCut, isShown, mainClips, songsBeyond } from './parts'
import { placeInFilm } from './pictures'
import { readPlan } from './read'

/**
 * Whether a plan brings a film of its own behind the one that is there: somebody has said so, or it clears nothing, and
 * this one shows and tells nothing of what it is made of.
 */
export function isAnotherFilm(state: EditorState, text: string, options: LoweringOptions): boolean {
  if (mainClips(state).length === 0 || options.isNewCut) return false
  const lines = readPlan(text)
  const draft = new Draft(state, options)
  const pieces = lines.flatMap((line) => placeInFilm(line, draft) ?? [])
  if (pieces.length > 0 && mayBeNewCut(lines, draft)) return options.isNewCut === false
  // Of a film that is all the user's, a cut changes nothing that they have not agreed to.
  if (pieces.length > 0 && !draft.placed.some(({ clip }) => draft.isOfRuns(clip))) return true
  const voice = state.media.find(({ id }) => id === draft.narration)
  const isKnown =
    isShown(state, draft.sources) || draft.placed.some(({ clip }) => voice && clip.mediaId === voice.id)
  if (isKnown || lines.some(({ kind }) => kind === 'clear track')) return false
  // Without any pieces, the videos are laid as they are.
  if (pieces.length === 0) return draft.sources.length > 0 && lines.every(({ kind }) => kind !== 'Clip')
  const length = pieces.reduce((sum, { length = Number.POSITIVE_INFINITY }) => sum + length, 0)
  // A longer voice tells what is there, too.
  return (voice?.duration ?? 0) < length + endOfCut(state) / 2
}

/** A project as it is before anything lies on its timeline: what a plan makes there is a film of its own. */
export function withoutFilm(state: EditorState): EditorState {
  const main = state.tracks.find(isMainTrack)
  const tracks = main ? [{ ...main, clips: [], hidden: false, muted: false }] : []
  const compositions = state.compositions.flatMap((one) =>
    one.id === state.activeCompositionId ? { ...one, tracks } : [],
  )
  return { ...state, tracks, compositions, trackControls: {}, linkedPairs: [], markers: [] }
}

/** How loud a track is, in percent. */
const loudnessOf = ({ trackControls }: EditorState, { id, muted }: TimelineTrack) =>
  muted ? 0 : (trackControls[id]?.volume ?? 100)

/**
 * Lays a film behind the one that is there, which stays as it is; answers when it begins, and what its tracks are called
 * there.
 */
export function filmBehind(state: EditorState, film: EditorState) {
  const actions: EditorAction[] = []
  let now = state
  const add = (...more: readonly EditorAction[]) => {
    now = changedAlone(now, more)
    actions.push(...more)
  }
  // Both have one ending, which is built anew behind them.
  const endings = new Set(clipsOfPart(state, 'ending').filter(({ runId }) => runId !== undefined))
  const placed = state.tracks.flatMap((track) => track.clips.map((clip) => ({ clip, track })))
  add(...removing(placed.filter(({ clip, track }) => endings.has(clip) && !isHeld(track, clip))))
  const [main, own] = [now, film].map(({ tracks }) => tracks.find(isMainTrack)!) as [
    TimelineTrack,
    TimelineTrack,
  ]
  const begins = trackEnd(main)
  if (clipsOfPart(film, 'music').length > 0)
    for (const { clip, track } of songsBeyond(now))
      add(...despiteLocks(track, clip, ending({ ...clip, start: clip.start + begins }, begins)))

  const names = new Map<string, string>()
  const songs = new Set(clipsOfPart(now, 'music'))
  const isSound = ({ type }: TimelineTrack) => type === 'audio'
  let above = now.tracks.indexOf(main)
  const used = film.tracks.filter(({ clips }) => clips.length > 0)
  const [sounds, pictures] = [used.filter(isSound), used.filter((one) => !isSound(one))]
  for (const track of [...pictures.toReversed(), ...sounds]) {
    const clips = inTimeOrder(track.clips).map((clip) => ({ ...clip, start: clip.start + begins }))
    const isFree = (other: TimelineTrack, at: number) =>
      other.name === track.name &&
      other.type === track.type &&
      isOpenTrack(other) &&
      loudnessOf(now, other) === loudnessOf(film, track) &&
      (isSound(track) || at < above) &&
      !other.clips.some((one) => songs.has(one) || clips.some((clip) => isOver(one, clip)))
    const home = track === own ? main : now.tracks.find(isFree)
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

  // They share a fader: where it stood otherwise for one of them, their clips are turned instead.
  const levels = [loudnessOf(state, main), loudnessOf(film, own)]
  const isTurned = levels[0] !== levels[1]
  if (isTurned) {
    const held = main.clips.filter(({ locked }) => locked)
    const gains = [main, own].flatMap(({ clips }, at) =>
      clips
        .filter((clip) => levels[at] !== 100 && clipIs(clip, 'heard'))
        .map(({ id: clipId, audio }) => ({ clipId, gain: ((audio?.clipGain ?? 100) * levels[at]!) / 100 })),
    )
    add(
      ...locking(held, false),
      ...gains.map((gain) => actionWith('SET_CLIP_GAIN', gain)),
      ...locking(held, true),
      actionWith('SET_TRACK_VOLUME', { trackId: main.id, volume: 100 }),
    )
  }
  const updates = { hidden: false, ...(isTurned && { muted: false }) }
  if (main.hidden || (isTurned && main.muted)) add(actionWith('UPDATE_TRACK', { trackId: main.id, updates }))
  return { actions, names, begins }
}
