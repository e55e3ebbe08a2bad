import { type EditorAction, editorInitialState, syncedReducer } from '@/common/editing'
import {
  clipsOfFilm,
  type EditorState,
  loadProjectPayload,
  type TimelineClip,
  type TimelineFile,
  timelineStateOf,
} from '@/common/project'
import type { ProjectStep } from '@/making/world/projects'
import { nestedIn, type Timeline } from './flatten'
import { reverseUntouched, shownIn } from './reverse'

/** A saved timeline as the editor would have it open, with media that only the current state knows. */
export function editorStateOf(timeline: Timeline, current: EditorState = editorInitialState): EditorState {
  const payload = loadProjectPayload(timeline as unknown as TimelineFile)
  const { activeCompositionId: compositionId, compositionStack } = current
  const opening: EditorAction[] = [
    { type: 'LOAD_PROJECT', payload },
    { type: 'SET_ACTIVE_COMPOSITION', payload: { compositionId } },
  ]
  const loaded = opening.reduce(syncedReducer, current)
  const known = new Set(current.media.map(({ id }) => id))
  const isThere = [compositionId, ...compositionStack].every((wanted) =>
    loaded.compositions.some(({ id }) => id === wanted),
  )
  const wayBack = isThere ? { compositionStack } : {}
  return {
    ...loaded,
    ...wayBack,
    media: [...current.media, ...payload.media.filter(({ id }) => !known.has(id))],
  }
}

export const savedForm = (state: EditorState) =>
  JSON.parse(JSON.stringify(timelineStateOf(state))) as unknown as Timeline

/** A film without some clips, also where they lie in a composition. Compositions with others in them stay. */
function withoutClips(film: Timeline, ids: ReadonlySet<string>): Timeline {
  const nested = new Map(nestedIn(film).map((composition) => [composition.id, composition]))
  const goes = ({ id, compositionId }: TimelineClip): boolean =>
    ids.has(id) && !nested.get(compositionId)?.tracks?.some(({ clips }) => !clips.every(goes))
  const cleared = (timeline: Timeline): Timeline => ({
    ...timeline,
    tracks: timeline.tracks?.map((track) => ({
      ...track,
      clips: track.clips.filter((clip) => !goes(clip)),
    })),
  })
  const compositions = nestedIn(film).map(cleared)
  return {
    ...cleared(film),
    editorExtensions: { ...(film.editorExtensions as object | undefined), compositions },
  }
}

/**
 * The project as it would be without the turn; what the user did by hand meanwhile stays, even where the turn was at
 * work.
 */
export async function withoutTurn(now: Timeline, steps: readonly ProjectStep[]): Promise<Timeline> {
  let current = now
  for (const step of steps.toReversed()) {
    // Each takes a moment in a long film, and the user works on.
    await new Promise((resolve) => setTimeout(resolve))
    const [before, after] = [savedForm(step.before), savedForm(step.after)]
    const old = new Set(clipsOfFilm(step.before).map(({ id }) => id))
    const made = [...shownIn(after).shown.keys()].filter((id) => !old.has(id))
    current = withoutClips(reverseUntouched({ before, after, current }), new Set(made))
  }
  return current
}
