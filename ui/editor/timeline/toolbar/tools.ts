import { type ActionType, actionWith } from '@/common/editing'
import { DEFAULT_MARKER_COLOR } from '@/common/markers'
import { selectedClipIdsOf, type ToolMode } from '@/common/project'
import { onFrame } from '@/common/time'
import { runCommand } from '@/ui/editor/commands'
import type { EditorContextValue } from '@/ui/editor/state'
import type { ToolbarFacts } from './facts'
import type { ToolKey } from './fitting'
import { jumpToKeyframe, jumpToMarker } from './jumps'

interface Tool {
  key: ToolKey
  icon: string
  title: string
  /** Does the same; its key stands behind the names. */
  command?: string
  /** Name in the menu of what does not fit; without one it has no entry there, or always has one. */
  entry?: string
  danger?: boolean
  separator?: boolean
  isEnabled?(facts: ToolbarFacts): boolean
  isOn?(facts: ToolbarFacts): boolean
  run(editor: EditorContextValue): void
}

const toggles =
  (type: ActionType) =>
  ({ dispatch }: EditorContextValue) =>
    dispatch(actionWith(type))

const runs = (id: string) => (editor: EditorContextValue) =>
  void runCommand(id, editor, { time: editor.playhead.getTime() })

const mode = (
  key: ToolKey & ToolMode,
  icon: string,
  command: string,
  title: string,
  entry = title,
): Tool => ({
  key,
  icon,
  command,
  title,
  entry,
  isOn: (facts) => facts.toolMode === key,
  run: ({ dispatch, getState }) =>
    dispatch({ type: 'SET_TOOL_MODE', payload: { mode: getState().toolMode === key ? 'select' : key } }),
})

const DEFAULT_MARKER = { label: '', color: DEFAULT_MARKER_COLOR }

export const TOOLS: Tool[] = [
  {
    key: 'undo',
    icon: 'undo',
    title: 'Rückgängig',
    command: 'edit.undo',
    isEnabled: (facts) => facts.canUndo,
    run: (editor) => editor.undo(),
  },
  {
    key: 'redo',
    icon: 'redo',
    title: 'Wiederholen',
    command: 'edit.redo',
    separator: true,
    isEnabled: (facts) => facts.canRedo,
    run: (editor) => editor.redo(),
  },
  {
    key: 'split',
    icon: 'split',
    title: 'Split Clip',
    command: 'timeline.split',
    run: runs('timeline.split'),
  },
  {
    key: 'razor',
    icon: 'carpenter',
    title: 'Schnitt-Werkzeug — alle Spuren am Abspielkopf schneiden',
    command: 'timeline.splitAll',
    entry: 'Schnitt-Werkzeug',
    run: ({ dispatch, playhead }) =>
      dispatch({ type: 'SPLIT_ALL_AT_TIME', payload: { time: playhead.getEditTime() } }),
  },
  {
    key: 'trimLeft',
    icon: 'first_page',
    title: 'Trim Left',
    command: 'timeline.trimStart',
    entry: 'Trim Left',
    isEnabled: (facts) => facts.hasClip,
    run: runs('timeline.trimStart'),
  },
  {
    key: 'trimRight',
    icon: 'last_page',
    title: 'Trim Right',
    command: 'timeline.trimEnd',
    entry: 'Trim Right',
    isEnabled: (facts) => facts.hasClip,
    run: runs('timeline.trimEnd'),
  },
  {
    key: 'delete',
    icon: 'delete',
    title: 'Löschen',
    command: 'edit.delete',
    danger: true,
    isEnabled: (facts) => facts.hasSelection,
    run({ dispatch, getState }) {
      const [clipId, ...others] = selectedClipIdsOf(getState())
      if (others.length > 0) dispatch({ type: 'DELETE_SELECTED_CLIPS' })
      else if (clipId) dispatch({ type: 'DELETE_CLIP', payload: { clipId } })
    },
  },
  {
    key: 'copy',
    icon: 'copy',
    title: 'Kopieren',
    command: 'edit.copy',
    entry: 'Kopieren',
    isEnabled: (facts) => facts.hasSelection,
    run: toggles('COPY_CLIPS'),
  },
  {
    key: 'paste',
    icon: 'content_paste',
    title: 'Einfügen',
    command: 'edit.paste',
    entry: 'Einfügen',
    isEnabled: (facts) => facts.hasClipboard,
    run: ({ dispatch, playhead }) =>
      dispatch({ type: 'PASTE_CLIPS', payload: { pasteTime: playhead.getEditTime() } }),
  },
  {
    key: 'duplicate',
    icon: 'control_point_duplicate',
    title: 'Duplicate',
    command: 'clip.duplicate',
    entry: 'Duplicate',
    separator: true,
    isEnabled: (facts) => facts.hasSelection,
    run: toggles('DUPLICATE_CLIP'),
  },
  mode('pen', 'pen', 'tool.pen', 'Pen Tool'),
  mode('rateStretch', 'rateStretch', 'tool.rateStretch', 'Rate Stretch'),
  mode('slip', 'slip', 'tool.slip', 'Slip'),
  mode('slide', 'slide', 'tool.slide', 'Slide'),
  mode('rolling', 'align_horizontal_center', 'tool.rollingEdit', 'Rollschnitt', 'Rolling Edit'),
  mode('rippleTrim', 'rippleTrim', 'tool.rippleEdit', 'Ripple Trim'),
  { ...mode('text', 'text', 'tool.text', 'Text Tool'), separator: true },
  {
    key: 'snap',
    icon: 'straighten',
    title: 'Snap',
    command: 'timeline.toggleSnap',
    entry: 'Snap',
    isOn: (facts) => facts.snapping,
    run: toggles('TOGGLE_SNAP'),
  },
  {
    key: 'ripple',
    icon: 'ripple',
    title: 'Ripple-Schnitt',
    entry: 'Ripple Edit',
    separator: true,
    isOn: (facts) => facts.rippleMode,
    run: toggles('TOGGLE_RIPPLE'),
  },
  {
    key: 'marker',
    icon: 'bookmark',
    title: 'Marker setzen',
    command: 'timeline.addMarker',
    entry: 'Marker setzen',
    run: ({ dispatch, playhead }) =>
      dispatch({
        type: 'ADD_MARKER',
        payload: { time: onFrame(playhead.getTime(), playhead.fps), ...DEFAULT_MARKER },
      }),
  },
  {
    key: 'markerPrev',
    icon: 'arrow_left',
    title: 'Vorheriger Marker',
    command: 'timeline.prevMarker',
    isEnabled: (facts) => facts.hasMarkers,
    run: (editor) => jumpToMarker(editor, -1),
  },
  {
    key: 'markerNext',
    icon: 'arrow_right',
    title: 'Nächster Marker',
    command: 'timeline.nextMarker',
    isEnabled: (facts) => facts.hasMarkers,
    run: (editor) => jumpToMarker(editor, 1),
  },
  {
    key: 'kfPrev',
    icon: 'chevron_left',
    title: 'Prev Keyframe',
    command: 'timeline.prevKeyframe',
    entry: 'Previous Keyframe',
    isEnabled: (facts) => facts.hasKeyframes,
    run: (editor) => jumpToKeyframe(editor, -1),
  },
  {
    key: 'kfAdd',
    icon: 'diamond',
    title: 'Keyframe setzen',
    command: 'timeline.addKeyframe',
    entry: 'Keyframe setzen',
    run: runs('timeline.addKeyframe'),
  },
  {
    key: 'kfNext',
    icon: 'chevron_right',
    title: 'Nächster Keyframe',
    command: 'timeline.nextKeyframe',
    entry: 'Nächster Keyframe',
    separator: true,
    isEnabled: (facts) => facts.hasKeyframes,
    run: (editor) => jumpToKeyframe(editor, 1),
  },
]

/** Where one of them is hidden, the menu shows all. */
const KEYFRAME_TOOLS: ToolKey[] = ['kfPrev', 'kfAdd', 'kfNext']

export function toolsForMenu(hidden: readonly ToolKey[]): Tool[] {
  const wanted = new Set(hidden)
  if (KEYFRAME_TOOLS.some((key) => wanted.has(key))) for (const key of KEYFRAME_TOOLS) wanted.add(key)
  return TOOLS.filter((tool) => tool.entry && wanted.has(tool.key))
}
