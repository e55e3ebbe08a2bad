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

const tool = (key: ToolKey, icon: string, command: CommandId, title: string, more?: Partial<Tool>): Tool => ({
  key,
  icon,
  command,
  title,
  ...more,
})

const mode = (key: ToolKey & ToolMode, icon: string, command: CommandId, title: string, entry?: string) =>
  tool(key, icon, command, title, { entry, isOn: (facts) => facts.toolMode === key })

const ENDS_GROUP = { separator: true }

export const TOOLS: Tool[] = [
  tool('undo', 'undo', 'edit.undo', 'Rückgängig'),
  tool('redo', 'redo', 'edit.redo', 'Wiederholen', ENDS_GROUP),
  tool('split', 'split', 'timeline.split', 'Split Clip'),
  tool('razor', 'carpenter', 'timeline.splitAll', 'Schnitt-Werkzeug — alle Spuren am Abspielkopf schneiden', {
    entry: 'Schnitt-Werkzeug',
  }),
  tool('trimLeft', 'first_page', 'timeline.trimStart', 'Trim Left'),
  tool('trimRight', 'last_page', 'timeline.trimEnd', 'Trim Right'),
  tool('delete', 'delete', 'edit.delete', 'Löschen', { danger: true }),
  tool('copy', 'copy', 'edit.copy', 'Kopieren'),
  tool('paste', 'content_paste', 'edit.paste', 'Einfügen'),
  tool('duplicate', 'control_point_duplicate', 'clip.duplicate', 'Duplicate', ENDS_GROUP),
  mode('pen', 'pen', 'tool.pen', 'Pen Tool'),
  mode('rateStretch', 'rateStretch', 'tool.rateStretch', 'Rate Stretch'),
  mode('slip', 'slip', 'tool.slip', 'Slip'),
  mode('slide', 'slide', 'tool.slide', 'Slide'),
  mode('rolling', 'align_horizontal_center', 'tool.rollingEdit', 'Rollschnitt', 'Rolling Edit'),
  mode('rippleTrim', 'rippleTrim', 'tool.rippleEdit', 'Ripple Trim'),
  { ...mode('text', 'text', 'tool.text', 'Text Tool'), ...ENDS_GROUP },
  tool('snap', 'straighten', 'timeline.toggleSnap', 'Snap', { isOn: (facts) => facts.snapping }),
  {
    key: 'ripple',
    icon: 'ripple',
    title: 'Ripple-Schnitt',
    sends: 'TOGGLE_RIPPLE',
    entry: 'Ripple Edit',
    isOn: (facts) => facts.rippleMode,
    ...ENDS_GROUP,
  },
  tool('marker', 'bookmark', 'timeline.addMarker', 'Marker setzen'),
  tool('markerPrev', 'arrow_left', 'timeline.prevMarker', 'Vorheriger Marker'),
  tool('markerNext', 'arrow_right', 'timeline.nextMarker', 'Nächster Marker'),
  tool('kfPrev', 'chevron_left', 'timeline.prevKeyframe', 'Prev Keyframe', { entry: 'Previous Keyframe' }),
  tool('kfAdd', 'diamond', 'timeline.addKeyframe', 'Keyframe setzen'),
  tool('kfNext', 'chevron_right', 'timeline.nextKeyframe', 'Nächster Keyframe', ENDS_GROUP),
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
