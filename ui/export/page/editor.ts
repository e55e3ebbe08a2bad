import { editorInitialState } from '@/common/editing'
import type { EditorState, ExportTimelinePayload, MediaItem } from '@/common/project'
import { type EditorContextValue, PlayheadClock } from '@/ui/editor/state'

/** An editor that only shows: the preview finds its state here, and nothing changes it. */
export function stillEditor(payload: ExportTimelinePayload): EditorContextValue {
  const { editorState, canvasSettings, tracks } = payload
  const { duration, ...rest } = editorState
  const state = {
    ...editorInitialState,
    ...rest,
    tracks,
    media: payload.media as MediaItem[],
    canvasSettings,
    projectDuration: duration,
    proxyMode: 'full',
  } as EditorState
  return {
    getState: () => state,
    subscribe: () => () => {},
    dispatch: () => {},
    undo: () => {},
    redo: () => {},
    playhead: new PlayheadClock({ duration, fps: canvasSettings.fps }),
  } as Partial<EditorContextValue> as EditorContextValue
}
