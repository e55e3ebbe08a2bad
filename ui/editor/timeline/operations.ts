import { groupIdOf } from '@/common/captions'
import { actionWith } from '@/common/editing'
import {
  CLIP_KINDS,
  canCutAt,
  type FoundClip,
  type MediaItem,
  nextTrack,
  playsOn,
  type TimelineTrack,
  type TrackType,
} from '@/common/project'
import type { EditorContextValue } from '@/ui/editor/state'
import { draggedMedia } from './drops/draggedMedium'
import { placeInARow } from './drops/placeMedia'
import { isGoneWhenEmpty, trackCategory } from './gestures/targets'
import { type ClickModifiers, clickSelection, findClip } from './selection'

const trackTypeFor = (media: MediaItem, wanted: TrackType): TrackType =>
  playsOn({ type: wanted }, media) ? wanted : CLIP_KINDS[media.type].track

interface Landing {
  clipId: string
  newStart: number
}

/** What the rows and clips of a timeline ask for, as edits of the open project. */
export function timelineOperations(editor: EditorContextValue) {
  const { dispatch, getState } = editor

  return {
    onClipSelect(clipId: string, modifiers?: ClickModifiers) {
      const action = clickSelection(getState(), clipId, modifiers)
      if (action) dispatch(action)
      // The inspector showed the sound of a clip alone, or one of its cuts, which is not what is meant now.
      const request = editor.view.get().inspectorRequest
      if (request?.whileSelected || request?.cutId) editor.setInspectorRequest(null)
    },

    /** A click on the sound that a film carries: that is what the inspector shows. */
    onSoundSelect(clipId: string, modifiers: ClickModifiers) {
      this.onClipSelect(clipId, modifiers)
      editor.setInspectorRequest({ category: 'audio', whileSelected: clipId, nonce: Date.now() })
    },

    onClipDoubleClick(clipId: string, time: number) {
      const state = getState()
      const clip = findClip(state.tracks, clipId)?.clip
      if (!clip) return
      if (clip.type === 'precomp' && clip.compositionId) {
        dispatch({ type: 'OPEN_PRECOMP', payload: { compositionId: clip.compositionId } })
      } else if (groupIdOf(clip)) {
        dispatch({ type: 'SET_SOLO_EDIT', payload: clipId })
        dispatch({ type: 'SELECT_CLIP', payload: clipId })
      } else if (state.toolMode === 'select' && canCutAt(clip, time, state.fps)) {
        dispatch({ type: 'SPLIT_CLIP', payload: { clipId, splitTime: time } })
      }
    },

    onMoveToExistingTrack({ track }: FoundClip, targetTrackId: string, [first, ...moves]: Landing[]) {
      const payload = { ...first!, sourceTrackId: track.id, targetTrackId, moves }
      dispatch(actionWith('MOVE_CLIP_BETWEEN_TRACKS', payload))
    },

    /** The track they leave goes with the last of them if it was only made for them. */
    onMoveToNewTrackAtIndex({ clip, track }: FoundClip, insertIndex: number, [first, ...moves]: Landing[]) {
      const newTrack = nextTrack(getState().tracks, trackCategory(clip.type))
      const payload = { ...first!, sourceTrackId: track.id, newTrack, insertIndex, moves }
      dispatch(actionWith('INSERT_TRACK_AND_MOVE_CLIP', payload))
      const isLeft = getState().tracks.some(({ id, clips }) => id === track.id && clips.length === 0)
      if (isLeft && isGoneWhenEmpty(track)) dispatch({ type: 'DELETE_TRACK', payload: { trackId: track.id } })
    },

    onTrackUpdate: (trackId: string, updates: Partial<TimelineTrack>) =>
      dispatch({ type: 'UPDATE_TRACK', payload: { trackId, updates } }),
    onTrackDelete: (trackId: string) => dispatch({ type: 'DELETE_TRACK', payload: { trackId } }),
    onTrackClear: (trackId: string) => dispatch({ type: 'CLEAR_TRACK', payload: { trackId } }),
    onTrackReorder: (fromIndex: number, toIndex: number) =>
      dispatch({ type: 'REORDER_TRACKS', payload: { fromIndex, toIndex } }),

    /** A new track in its usual place, with a clip at the playhead of the medium that was dropped for it. */
    onCreateTrack(wanted: TrackType, dropped?: DataTransfer) {
      const state = getState()
      const media = dropped ? draggedMedia(state, dropped) : []
      const type = media[0] ? trackTypeFor(media[0], wanted) : wanted
      const track = nextTrack(state.tracks, type)
      editor.inOneStep(() => {
        dispatch({ type: 'ADD_TRACK', payload: { track } })
        placeInARow(editor, media, track.id, editor.playhead.getEditTime())
      })
    },
  }
}

export type TimelineOperations = ReturnType<typeof timelineOperations>
