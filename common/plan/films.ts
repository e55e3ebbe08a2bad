import {
  clipIs,
  type EditorState,
  inTimeOrder,
  isMainTrack,
  SAME_TIME_S,
  type TimelineClip,
  type TimelineTrack,
} from '@/common/project'
import { mayBeNewCut } from './doubt'
import { Draft, type LoweringOptions } from './draft'
import { gainOf, levelIn } from './levels'
import { clearsMain } from './lower'
import { endOfCut, isShown, mainClips, sourcesIn } from './parts'
import { placeInFilm } from './pictures'
import { type PlanLine, readPlan } from './read'

/**
 * Whether a plan brings a film of its own behind the one that is there: somebody has said so, or it clears nothing, and
 * this one shows and tells nothing of what it is made of.
 */
function isAnotherFilm(lines: readonly PlanLine[], draft: Draft, { isNewCut }: LoweringOptions): boolean {
  const { state, sources, placed, isOfRuns } = draft
  if (mainClips(state).length === 0 || isNewCut) return false
  const pieces = lines.flatMap((line) => placeInFilm(line, draft) ?? [])
  if (pieces.length > 0 && mayBeNewCut(lines, draft)) return isNewCut === false
  // Of a film that is all the user's, a cut changes nothing that they have not agreed to.
  if (pieces.length > 0 && !placed.some(({ clip }) => isOfRuns(clip))) return true
  const voice = state.media.find(({ id }) => id === draft.narration)
  const isKnown = isShown(state, sources) || placed.some(({ clip }) => voice && clip.mediaId === voice.id)
  if (isKnown || lines.some(({ kind }) => kind === 'clear track')) return false
  // Without any pieces, the videos are laid as they are.
  if (pieces.length === 0) return sources.length > 0 && lines.every(({ kind }) => kind !== 'Clip')
  const length = pieces.reduce((sum, { length = Number.POSITIVE_INFINITY }) => sum + length, 0)
  // A longer voice tells what is there, too.
  return (voice?.duration ?? 0) < length + endOfCut(state) / 2
}

export interface Films {
  /** What stays as it is. */
  earlier: EditorState
  /** A project of its own, in which the plan is carried out. */
  film: EditorState
}

/** Behind another film, clips are turned in place of the tracks that both share: by itself, it has these for its own. */
function byItself(film: EditorState): EditorState {
  const trackControls = { ...film.trackControls }
  const used = film.tracks.filter((track) => track.clips.length > 0 || isMainTrack(track))
  const tracks = used.map((one) => {
    // "Music 2" is its music.
    const name = one.name.replace(/ \d+$/, '')
    const [first] = used.filter((other) => other.name === name || other.name.startsWith(`${name} `))
    const track = first === one ? { ...one, name } : one
    if (track.type === 'audio') return track
    const gains = new Set(track.clips.flatMap((clip) => (clipIs(clip, 'heard') ? gainOf(clip) : [])))
    const [gain = 100] = gains.size === 1 ? gains : []
    const level = levelIn(film, track.id) * gain
    trackControls[track.id] = { ...trackControls[track.id], volume: level || 100 }
    const clips = track.clips.map((clip) => ({
      ...clip,
      ...(gain !== 100 && { audio: { ...clip.audio, clipGain: 100 } }),
    }))
    return { ...track, clips, gauge: 100, muted: level === 0 }
  })
  return { ...film, tracks, trackControls }
}

const AS_MADE = { hidden: false, muted: false, gauge: 100, automationKeyframes: undefined }

/**
 * Tells the film that a plan means from those in front of it and behind it: a new one, or one that is cut anew, that of the
 * same run or of the videos that it brings; null where there is but one.
 */
export function filmsOfPlan(state: EditorState, text: string, options: LoweringOptions): Films | null {
  const withTracks = (tracks: TimelineTrack[], more: Partial<EditorState> = {}): EditorState => ({
    ...state,
    ...more,
    tracks,
    compositions: state.compositions.map((one) =>
      one.id === state.activeCompositionId ? { ...one, tracks } : one,
    ),
  })
  const lines = readPlan(text)
  const draft = new Draft(state, options)
  const main = state.tracks.find(isMainTrack)
  if (!main) return null
  if (isAnotherFilm(lines, draft, options)) {
    // Only its lock is a matter of the new one, too.
    const tracks = [{ ...main, ...AS_MADE, clips: [] }]
    return { earlier: state, film: withTracks(tracks, { trackControls: {}, linkedPairs: [], markers: [] }) }
  }
  const shots = inTimeOrder([...main.clips])
  const alone = (clip: TimelineClip) => withTracks([{ ...main, clips: [clip] }])
  const isOfSources = (clip: TimelineClip) => isShown(alone(clip), draft.sources)
  const isOfOthers = (clip: TimelineClip) => !isOfSources(clip) && sourcesIn(alone(clip)).size > 0
  const runsWith = (fits: (clip: TimelineClip) => boolean) =>
    new Set(shots.filter(fits).flatMap(({ runId }) => runId ?? []))
  const own = runsWith(({ runId }) => runId === options.runId)
  const runs = own.size > 0 ? own : runsWith(isOfSources)
  const made = shots.filter(draft.isOfRuns)
  // Shots that somebody has worked on name no run.
  const meant = made.filter((clip) => (clip.runId === undefined ? isOfSources(clip) : runs.has(clip.runId)))
  const cut = meant.length > 0 ? meant : made
  const isAnew = options.isNewCut || lines.some((line) => clearsMain(line, draft))
  const isPart = own.size > 0 && !lines.some((line) => placeInFilm(line, draft))
  const [first] = cut
  if (!(isAnew || isPart) || !first) return null
  const isOfFilm = ({ start }: TimelineClip) => start > first.start - SAME_TIME_S
  const isUsers = (clip: TimelineClip) => clip.planName === undefined && !draft.isOfRuns(clip)
  const isOther = (clip: TimelineClip) =>
    !isOfFilm(clip) && (clip.runId !== undefined || isUsers(clip) || isOfOthers(clip))
  if (!shots.some(isOther)) return null
  const of = (fits: (clip: TimelineClip) => boolean, by = 0) =>
    state.tracks.map((track) => ({
      ...track,
      clips: track.clips.filter(fits).map((clip) => ({ ...clip, start: clip.start - by })),
    }))
  return {
    earlier: withTracks(of((clip) => !isOfFilm(clip))),
    film: byItself(withTracks(of(isOfFilm, first.start), { markers: [] })),
  }
}
