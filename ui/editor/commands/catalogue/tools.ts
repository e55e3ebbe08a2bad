import type { CommandId } from '@/common/menu'
import type { EditorState, ToolMode } from '@/common/project'
import type { CommandDefinition, Plan } from '../context'

const TOOLS: [id: CommandId, label: string, keys: string, mode: ToolMode | null][] = [
  ['tool.select', 'Auswahl-Werkzeug', 'V', 'select'],
  ['tool.trackSelectForward', 'Spurauswahl vorwärts', 'A', 'trackSelectForward'],
  ['tool.trackSelectBackward', 'Spurauswahl rückwärts', 'Shift+A', 'trackSelectBackward'],
  ['tool.rippleEdit', 'Ripple-Bearbeitung', 'B', 'rippleTrim'],
  ['tool.rollingEdit', 'Rollen-Bearbeitung', 'N', 'rolling'],
  ['tool.rateStretch', 'Rate ausdehnen', 'R', 'rateStretch'],
  ['tool.razor', 'Rasierklinge', 'C', 'razor'],
  ['tool.slip', 'Unterschieben (Slip)', 'Y', 'slip'],
  ['tool.slide', 'Verschieben (Slide)', 'U', 'slide'],
  ['tool.pen', 'Zeichenstift', 'P', 'pen'],
  ['tool.hand', 'Hand-Werkzeug', 'H', null],
  ['tool.zoom', 'Zoom-Werkzeug', 'Z', null],
  ['tool.text', 'Text-Werkzeug', 'T', 'text'],
]

/** The tool in hand is put away by its own key. */
const planTool =
  (wanted: ToolMode) =>
  (state: EditorState): Plan => {
    const mode = state.toolMode === wanted ? 'select' : wanted
    return [
      state.toolMode === 'track' && { type: 'CLEAR_TRACKING' },
      { type: 'SET_TOOL_MODE', payload: { mode } },
    ]
  }

export const toolCommands: CommandDefinition[] = TOOLS.map(([id, label, keys, mode]) => ({
  id,
  keys,
  label,
  category: 'Werkzeuge',
  ...(mode ? { plan: planTool(mode) } : { placeholder: true, enabled: () => false, run: () => {} }),
}))
