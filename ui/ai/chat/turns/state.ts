import { type EditorAction, editorInitialState, syncedReducer, textAbovePlates } from '@/common/editing'
import { type EditorState, loadProjectPayload, type TimelineFile, timelineStateOf } from '@/common/project'
import { isEqual, type Timeline } from './flatten'
import { reverseTurn } from './reverse'

/** A saved timeline as the editor would have it open; media that only the current state knows stay. */
export function editorStateOf(timeline: Timeline, current: EditorState = editorInitialState): EditorState {
  const payload = loadProjectPayload(timeline as unknown as TimelineFile)
  const loaded = syncedReducer(current, { type: 'LOAD_PROJECT', payload })
  const known = new Set(current.media.map(({ id }) => id))
  return { ...loaded, media: [...current.media, ...payload.media.filter(({ id }) => !known.has(id))] }
}

const savedForm = (state: EditorState) =>
  JSON.parse(JSON.stringify(timelineStateOf(state))) as unknown as Timeline

const clipIds = ({ tracks }: Pick<Timeline, 'tracks'>) =>
  new Set(tracks.flatMap(({ clips }) => clips.map(({ id }) => id)))

const trackIds = ({ tracks }: Pick<Timeline, 'tracks'>) => tracks.map(({ id }) => id)

/**
 * The project as it would be had nobody but the turn edited it: what the user did by hand meanwhile is no part of
 * the turn. Null when the changes don't come out the same way again.
 */
export function withTurnAlone(
  before: Timeline,
  changes: readonly EditorAction[],
  now: Timeline,
): Timeline | null {
  const start = editorStateOf(before)
  let end: EditorState
  try {
    end = changes.reduce(syncedReducer, start)
  } catch {
    return null
  }
  // Without an editor, texts come before the plates of a turn.
  const raised = textAbovePlates(end)
  if (isEqual(trackIds(raised), trackIds(now))) end = raised
  const [old, here] = [clipIds(before), clipIds(now)]
  for (const id of clipIds(end)) if (!old.has(id) && !here.has(id)) return null
  // The difference between both, carried over to the file itself.
  return reverseTurn({ before: savedForm(end), after: savedForm(start), current: before }).timeline
}
