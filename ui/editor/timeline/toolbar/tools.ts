import { type ActionType, actionWith } from '@/common/editing'
import type { CommandId } from '@/common/menu'
import type { EditorState, ToolMode } from '@/common/project'
import type { EditorContextValue } from '@/ui/editor/state'
import type { ToolKey } from './fitting'

interface Tool {
  key: ToolKey
  icon: string
  title: string
  /** What it runs; its key stands behind the names. */
  command?: CommandId
  /** For one without a key. */
  sends?: ActionType
  /** Name in the menu of what does not fit, where it has another one there. */
  entry?: string
  danger?: boolean
  separator?: boolean
  isOn?(state: Pick<EditorState, 'toolMode' | 'snapping' | 'rippleMode'>): boolean
}

const mode = (
  key: ToolKey & ToolMode,
  icon: string,
  command: CommandId,
  title: string,
  entry?: string,
): Tool => ({ key, icon, command, title, entry, isOn: (facts) => facts.toolMode === key })

export const TOOLS: Tool[] = [
  { key: 'undo', icon: 'undo', title: 'Rückgängig', command: 'edit.undo' },
  { key: 'redo', icon: 'redo', title: 'Wiederholen', command: 'edit.redo', separator: true },
  { key: 'split', icon: 'split', title: 'Split Clip', command: 'timeline.split' },
  {
    key: 'razor',
    icon: 'carpenter',
    title: 'Schnitt-Werkzeug — alle Spuren am Abspielkopf schneiden',
    command: 'timeline.splitAll',
    entry: 'Schnitt-Werkzeug',
  },
  { key: 'trimLeft', icon: 'first_page', title: 'Trim Left', command: 'timeline.trimStart' },
  { key: 'trimRight', icon: 'last_page', title: 'Trim Right', command: 'timeline.trimEnd' },
  { key: 'delete', icon: 'delete', title: 'Löschen', command: 'edit.delete', danger: true },
  { key: 'copy', icon: 'copy', title: 'Kopieren', command: 'edit.copy' },
  { key: 'paste', icon: 'content_paste', title: 'Einfügen', command: 'edit.paste' },
  {
    key: 'duplicate',
    icon: 'control_point_duplicate',
    title: 'Duplicate',
    command: 'clip.duplicate',
    separator: true,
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
    isOn: (facts) => facts.snapping,
  },
  {
    key: 'ripple',
    icon: 'ripple',
    title: 'Ripple-Schnitt',
    sends: 'TOGGLE_RIPPLE',
    entry: 'Ripple Edit',
    separator: true,
    isOn: (facts) => facts.rippleMode,
  },
  { key: 'marker', icon: 'bookmark', title: 'Marker setzen', command: 'timeline.addMarker' },
  { key: 'markerPrev', icon: 'arrow_left', title: 'Vorheriger Marker', command: 'timeline.prevMarker' },
  { key: 'markerNext', icon: 'arrow_right', title: 'Nächster Marker', command: 'timeline.nextMarker' },
  {
    key: 'kfPrev',
    icon: 'chevron_left',
    title: 'Prev Keyframe',
    command: 'timeline.prevKeyframe',
    entry: 'Previous Keyframe',
  },
  { key: 'kfAdd', icon: 'diamond', title: 'Keyframe setzen', command: 'timeline.addKeyframe' },
  {
    key: 'kfNext',
    icon: 'chevron_right',
    title: 'Nächster Keyframe',
    command: 'timeline.nextKeyframe',
    separator: true,
  },
]

export const press = ({ command, sends }: Tool, run: (id: CommandId) => void, editor: EditorContextValue) =>
  command ? run(command) : sends && editor.dispatch(actionWith(sends))

/** These have no entry among what does not fit, or always have one. */
const UNLISTED: ToolKey[] = ['split', 'delete', 'markerPrev', 'markerNext']
/** Where one of them is hidden, the menu shows all. */
const KEYFRAME_TOOLS: ToolKey[] = ['kfPrev', 'kfAdd', 'kfNext']

export function toolsForMenu(hidden: readonly ToolKey[]): Tool[] {
  const wanted = new Set(hidden)
  if (KEYFRAME_TOOLS.some((key) => wanted.has(key))) for (const key of KEYFRAME_TOOLS) wanted.add(key)
  return TOOLS.filter((tool) => wanted.has(tool.key) && !UNLISTED.includes(tool.key))
}
