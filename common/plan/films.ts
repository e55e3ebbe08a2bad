import { sum } from '@/common/basics'
import { actionWith, changedAlone, type EditorAction } from '@/common/editing'
import {
  type EditorState,
  emptyTrack,
  inTimeOrder,
  isMainTrack,
  isOpenTrack,
  SAME_TIME_S,
  type TimelineClip,
  type TimelineTrack,
  trackEnd,
} from '@/common/project'
import { mayBeNewCut } from './doubt'
import { Draft, type LoweringOptions } from './draft'
import { heardAsMade, levelIn, loudnessOf, turningTracks } from './levels'
import { clearsMain } from './lower'
import { removing } from './old'
import { endOfCut, isShown, mainClips, sourcesIn } from './parts'
import { placeInFilm } from './pictures'
import { type PlanLine, readPlan } from './read'

/** Less than a picture. */
const NEAR_S = 0.05

/**
 * Whether a plan brings a film of its own behind the one that is there: somebody has said so, or it clears nothing, and
 * this one shows and tells nothing of what it is made of.
 */
function isAnotherFilm(lines: readonly PlanLine[], draft: Draft, { isNewCut }: LoweringOptions): boolean {
  const { state, sources, placed, partsOf, isOfRuns } = draft
  if (mainClips(state).length === 0 || isNewCut) return false
  const pieces = lines.flatMap((line) => placeInFilm(line, draft) ?? [])
  if (pieces.length > 0 && mayBeNewCut(lines, draft)) return isNewCut === false
  // Of a film that is all the user's, a cut changes nothing that they have not agreed to.
  if (pieces.length > 0 && !placed.some(({ clip }) => isOfRuns(clip))) return true
  const voice = state.media.find(({ id }) => id === draft.narration)
  // Shots with another narrator tell something else, also from the same videos.
  const isToldAnew = voice && pieces.length > 0 && partsOf('voice').length > 0
  const isThere = placed.some(({ clip }) => voice && clip.mediaId === voice.id)
  const isKnown = isThere || (isShown(state, sources) && !isToldAnew)
  if (isKnown || lines.some(({ kind }) => kind === 'clear track')) return false
  // Without any pieces, the videos are laid as they are.
  if (pieces.length === 0) return sources.length > 0 && lines.every(({ kind }) => kind !== 'Clip')
  const length = sum(pieces.map(({ length = Number.POSITIVE_INFINITY }) => length))
  // A longer voice tells what is there, too.
  return (voice?.duration ?? 0) < length + endOfCut(state) / 2
}

export interface Films {
  /** What stays as it is. */
  earlier: EditorState
  /** A project of its own, in which the plan is carried out. */
  film: EditorState
}

/** By itself, a film has all that it shares with others for its own. */
function byItself(beside: EditorState): EditorState {
  const film = changedAlone(beside, turningTracks(beside))
  const trackControls = { ...film.trackControls }
  const used = film.tracks.filter((track) => track.clips.length > 0 || isMainTrack(track))
  const tracks = used.map((one) => {
    // "Music 2" is its music.
    const name = one.name.replace(/ \d+$/, '')
    const [first] = used.filter((other) => other.name === name || other.name.startsWith(`${name} `))
    const track = first === one ? { ...one, name } : one
    if (track.type === 'audio') return track
    const level = levelIn(film, track.id)
    trackControls[track.id] = { ...trackControls[track.id], volume: 100 * (level || 1) }
    return { ...track, gauge: 100, muted: level === 0 }
  })
  return { ...film, tracks, trackControls }
}

const AS_MADE = { hidden: false, muted: false, gauge: 100, automationKeyframes: undefined }

const withTracks = (
  state: EditorState,
  tracks: TimelineTrack[],
  more: Partial<EditorState> = {},
): EditorState => ({
  ...state,
  ...more,
  tracks,
  compositions: state.compositions.map((one) =>
    one.id === state.activeCompositionId ? { ...one, tracks } : one,
  ),
})

/** A project of its own for another film. Only the lock of the main track is a matter of both. */
export const emptyFilm = (state: EditorState, main = state.tracks.find(isMainTrack)!): EditorState =>
  withTracks(state, [{ ...main, ...AS_MADE, clips: [] }], { trackControls: {}, linkedPairs: [], markers: [] })

/** Some of a project's clips, so many seconds earlier. */
const clipsWhere = (
  state: EditorState,
  fits: (clip: TimelineClip) => boolean,
  by = 0,
  more: Partial<EditorState> = {},
) =>
  withTracks(
    state,
    state.tracks.map((track) => ({
      ...track,
      clips: track.clips.filter(fits).map((clip) => ({ ...clip, start: clip.start - by })),
    })),
    more,
  )

/** Where the film lies that a plan changes: that of the same run or of the videos that it brings, else all that runs have laid. */
function placeOfFilm(lines: readonly PlanLine[], draft: Draft, { runId, isNewCut }: LoweringOptions) {
  const { state, sources } = draft
  const shots = inTimeOrder([...mainClips(state)])
  const isOwn = (clip: TimelineClip) => clip.runId !== undefined && clip.runId === runId
  const isAgain = shots.some(isOwn)
  const isAnew = isNewCut || lines.some((line) => clearsMain(line, draft))
  const isPart = isAgain && !lines.some((line) => placeInFilm(line, draft))
  if (!isAnew && !isPart) return null
  const alone = (clip: TimelineClip): EditorState => ({
    ...state,
    tracks: [{ ...emptyTrack({ id: 't1', name: '', type: 'video' }), clips: draft.shotsIn(clip) }],
    compositions: [],
  })
  const hasSources = (clip: TimelineClip) => sourcesIn(alone(clip)).size > 0
  // A narrator's film is made of pictures that were found for it.
  const isOfSources = (clip: TimelineClip) =>
    sources.length > 0 ? isShown(alone(clip), sources) : !hasSources(clip)
  const isOfOthers = (clip: TimelineClip) => !isOfSources(clip) && hasSources(clip)
  const runs = new Set(shots.filter(isAgain ? isOwn : isOfSources).map((clip) => clip.runId))
  const made = shots.filter(draft.isOfRuns)
  // Shots that somebody has worked on name no run.
  const meant = made.filter((clip) => (clip.runId === undefined ? isOfSources(clip) : runs.has(clip.runId)))
  const [first] = meant.length > 0 ? meant : made
  if (!first) return null
  const isUsers = (clip: TimelineClip) => clip.planName === undefined && !draft.isOfRuns(clip)
  const isInFront = (clip: TimelineClip) =>
    clip.start < first.start - SAME_TIME_S && (clip.runId !== undefined || isUsers(clip) || isOfOthers(clip))
  const last = meant.at(-1)
  const next = last && made.find((clip) => clip.start > last.start && isOfOthers(clip))
  return { begins: shots.some(isInFront) ? first.start : 0, ends: next?.start }
}

/**
 * Tells the film that a plan means from the one in front of it: a new one, or one that is cut anew; null where there is but
 * one.
 */
export function filmsOfPlan(state: EditorState, text: string, options: LoweringOptions): Films | null {
  const lines = readPlan(text)
  const draft = new Draft(state, options)
  const main = state.tracks.find(isMainTrack)
  if (main && isAnotherFilm(lines, draft, options)) return { earlier: state, film: emptyFilm(state, main) }
  const begins = placeOfFilm(lines, draft, options)?.begins
  if (!begins) return null
  const isOfFilm = ({ start }: Pick<TimelineClip, 'start'>) => start > begins - SAME_TIME_S
  const markers = state.markers.filter(({ time: start }) => isOfFilm({ start }))
  const own = { markers: markers.map((marker) => ({ ...marker, time: marker.time - begins })) }
  return {
    earlier: clipsWhere(state, (clip) => !isOfFilm(clip)),
    film: byItself(clipsWhere(state, isOfFilm, begins, own)),
  }
}

/** Films that made themselves lie above the main track, right behind it: they join it, so that the next one follows them. */
function joining(state: EditorState): EditorAction[] {
  const main = state.tracks.find(isMainTrack)!
  const end = trackEnd(main)
  const isOfFilm = ({ runId, planName, start }: TimelineClip) =>
    runId !== undefined && planName === undefined && start > end - NEAR_S
  const track = state.tracks.find(
    (one) => one.type === 'video' && isOpenTrack(one) && one.clips.length > 0 && one.clips.every(isOfFilm),
  )
  const [first, ...others] = inTimeOrder([...(track?.clips ?? [])])
  if (!track || !first || main.locked || first.start > end + NEAR_S) return []
  const placeOf = ({ id: clipId, start: newStart }: TimelineClip) => ({ clipId, newStart })
  const moving = actionWith('MOVE_CLIP_BETWEEN_TRACKS', {
    ...placeOf(first),
    sourceTrackId: track.id,
    targetTrackId: main.id,
    moves: others.map(placeOf),
  })
  const now = changedAlone(state, [moving])
  const levels = heardAsMade(now, loudnessOf(state))
  return [moving, ...levels, ...joining(changedAlone(now, levels))]
}

/**
 * What is done to a project before a plan is carried out. A film that follows the one that the plan changes is taken out,
 * and given at its own time.
 */
export function beforePlan(state: EditorState, text: string, options: LoweringOptions) {
  const lines = readPlan(text)
  const draft = new Draft(state, options)
  if (isAnotherFilm(lines, draft, options))
    return { taking: joining(state), later: null, agreed: { isNewCut: false } }
  const ends = placeOfFilm(lines, draft, options)?.ends
  if (ends === undefined) return { taking: [], later: null, agreed: {} }
  const placed = draft.placed.filter(({ clip, track }) => !track.locked && clip.start > ends - SAME_TIME_S)
  const taking = removing(placed)
  return {
    agreed: { isInFront: true },
    taking: [...taking, ...turningTracks(changedAlone(state, taking))],
    later: clipsWhere(state, (clip) => placed.some((one) => one.clip === clip), ends, { markers: [] }),
  }
}
