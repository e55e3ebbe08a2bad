import {
  type EditorState,
  inTimeOrder,
  isMainTrack,
  SAME_TIME_S,
  type TimelineClip,
  type TimelineTrack,
} from '@/common/project'
import { mayBeNewCut } from './doubt'
import { Draft, type LoweringOptions } from './draft'
import { clearsMain } from './lower'
import { endOfCut, isShown, mainClips } from './parts'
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

/**
 * Tells the film that a plan means from the one in front of it: a new one, or the one that the same run has laid behind
 * another, or that runs have laid behind a cut of the user's and that is cut anew; null where there is but one.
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
  if (main && isAnotherFilm(lines, draft, options)) {
    const tracks = [{ ...main, clips: [], hidden: false, muted: false }]
    return { earlier: state, film: withTracks(tracks, { trackControls: {}, linkedPairs: [], markers: [] }) }
  }
  const made = draft.placed.flatMap(({ clip }) => (draft.isOfRuns(clip) ? clip : []))
  const own = made.filter(({ runId }) => runId !== undefined && runId === options.runId)
  const cut = own.length > 0 ? own : made
  const isAnew = options.isNewCut || lines.some((line) => clearsMain(line, draft))
  const isPart = own.length > 0 && !lines.some((line) => placeInFilm(line, draft))
  const shots = inTimeOrder([...mainClips(state)])
  const first = shots.find((clip) => cut.includes(clip))
  const isOfFilm = ({ start }: TimelineClip) => start > first!.start - SAME_TIME_S
  // Shots that somebody has worked on name no run.
  const isOther = (clip: TimelineClip) =>
    !isOfFilm(clip) && (clip.runId !== undefined || !draft.isOfRuns(clip))
  if (!(isAnew || isPart) || !first || !shots.some(isOther) || !cut.every(isOfFilm)) return null
  const of = (fits: (clip: TimelineClip) => boolean, by = 0) =>
    state.tracks.map((track) => ({
      ...track,
      clips: track.clips.filter(fits).map((clip) => ({ ...clip, start: clip.start - by })),
    }))
  const isUsed = (track: TimelineTrack) =>
    track.clips.length > 0 || isMainTrack(track) || track.isMainAudioTrack
  return {
    earlier: withTracks(of((clip) => !isOfFilm(clip))),
    film: withTracks(of(isOfFilm, first.start).filter(isUsed), { markers: [] }),
  }
}
