import { withoutFollowers } from '@/common/editing'
import { keyedTimes } from '@/common/editing/ops/timed'
import { type EditorState, selectedClipIdsOf, type TimelineTrack } from '@/common/project'
import { shallowEqual } from '@/common/store'
import { timelineEnd } from '@/common/timeline'
import { useEditorSelector, useEditorView } from '@/ui/editor/state'
import { findClip } from '../selection'

const keyed = new WeakMap<readonly TimelineTrack[], boolean>()

/** Kept for each list of tracks, since it is asked on every change of the project. */
function hasKeyframes(tracks: readonly TimelineTrack[]): boolean {
  let found = keyed.get(tracks)
  if (found === undefined) {
    found = tracks.some((track) => track.clips.some((clip) => keyedTimes(clip).length > 0))
    keyed.set(tracks, found)
  }
  return found
}

function canMerge({ tracks, selectedClipIds, linkedPairs }: EditorState): boolean {
  if (selectedClipIds.length < 2) return false
  const clips = selectedClipIds.map((id) => findClip(tracks, id)?.clip).filter((clip) => clip !== undefined)
  const found = withoutFollowers(clips, linkedPairs).map(({ id }) => findClip(tracks, id))
  const first = found[0]
  return (
    found.length > 1 &&
    found.every((one) => one && one.track === first?.track && one.clip.type === first.clip.type)
  )
}

const factsOf = (state: EditorState) => ({
  toolMode: state.toolMode,
  snapping: state.snapping,
  rippleMode: state.rippleMode,
  hasClip: state.selectedClipId !== null,
  hasSelection: selectedClipIdsOf(state).length > 0,
  hasClipboard: Boolean(state.clipboard?.length),
  hasMarkers: state.markers.length > 0,
  hasKeyframes: hasKeyframes(state.tracks),
  hasDuration: timelineEnd(state.tracks) > 0,
  inPoint: state.timelineInPoint,
  outPoint: state.timelineOutPoint,
  loops: state.loopPlayback === true,
  scrubs: state.audioScrubEnabled !== false,
  fps: state.fps || 30,
  graphEditor: state.showGraphEditor === true,
  insertMode: state.editMode === 'insert',
  frameBlending: state.frameBlendingEnabled,
  shyMode: state.shyMode,
  workArea: state.workAreaEnabled,
  linkedSelection: state.linkedSelectionEnabled,
  hasRamPreview: state.ramPreviewRange !== null,
  buildsRamPreview: state.ramPreviewBuilding,
  canGroup: state.selectedClipIds.length >= 2,
  canUngroup: state.selectedClipIds.some((id) => findClip(state.tracks, id)?.clip.groupId),
  canMerge: canMerge(state),
  canFreeze: findClip(state.tracks, state.selectedClipId)?.clip.type === 'video',
})

export type ToolbarFacts = ReturnType<typeof factsOf> & { canUndo: boolean; canRedo: boolean }

/** What the toolbar shows of the project; a drag of a clip changes none of it. */
export function useToolbarFacts(): ToolbarFacts {
  const facts = useEditorSelector(factsOf, shallowEqual)
  const canUndo = useEditorView((view) => view.canUndo)
  const canRedo = useEditorView((view) => view.canRedo)
  return { ...facts, canUndo, canRedo }
}
