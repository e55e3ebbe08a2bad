import { hundredths } from '@/common/basics'
import { type EditorState, selectedClipIdsOf } from '@/common/project'
import { shallowEqual } from '@/common/store'
import { timelineEnd } from '@/common/timeline'
import { isCommandEnabled } from '@/ui/editor/commands'
import { useEditorSelector, useEditorView } from '@/ui/editor/state'
import type { ToolKey } from './fitting'
import { TOOLS } from './tools'

/** The tools that have nothing to do now. */
const toolsOff = (state: EditorState) =>
  TOOLS.filter(({ command }) => command && !isCommandEnabled(command, state)).map(({ key }) => key)

export const factsOf = (state: EditorState) => ({
  toolMode: state.toolMode,
  snapping: state.snapping,
  rippleMode: state.rippleMode,
  /** As one text, which is the same until one of them changes. */
  off: toolsOff(state).join(' '),
  hasSelection: selectedClipIdsOf(state).length > 0,
  hasMarkers: state.markers.length > 0,
  hasDuration: timelineEnd(state.tracks) > 0,
  inPoint: state.timelineInPoint,
  outPoint: state.timelineOutPoint,
  loops: state.loopPlayback === true,
  scrubs: state.audioScrubEnabled !== false,
  fps: hundredths(state.fps || 30),
  graphEditor: state.showGraphEditor === true,
  insertMode: state.editMode === 'insert',
  frameBlending: state.frameBlendingEnabled,
  shyMode: state.shyMode,
  workArea: state.workAreaEnabled,
  linkedSelection: state.linkedSelectionEnabled,
  hasRamPreview: state.ramPreviewRange !== null,
  buildsRamPreview: state.ramPreviewBuilding,
})

export type ToolbarFacts = ReturnType<typeof factsOf> & { canUndo: boolean; canRedo: boolean }

/** What the toolbar shows of the project; a drag of a clip changes none of it. */
export function useToolbarFacts(): ToolbarFacts {
  const facts = useEditorSelector(factsOf, shallowEqual)
  const canUndo = useEditorView((view) => view.canUndo)
  const canRedo = useEditorView((view) => view.canRedo)
  return { ...facts, canUndo, canRedo }
}

export const isOff = ({ off, canUndo, canRedo }: ToolbarFacts, key: ToolKey): boolean =>
  key === 'undo' ? !canUndo : key === 'redo' ? !canRedo : off.split(' ').includes(key)
