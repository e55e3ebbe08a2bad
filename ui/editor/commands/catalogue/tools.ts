import type { EditorState, ToolMode } from '@/common/project'
import type { CommandDefinition, Plan } from '../context'

const TOOLS: [name: string, label: string, keys: string, mode: ToolMode | null][] = [
  ['select', 'Auswahl-Werkzeug', 'V', 'select'],
  ['trackSelectForward', 'Spurauswahl vorwärts', 'A', 'trackSelectForward'],
  ['trackSelectBackward', 'Spurauswahl rückwärts', 'Shift+A', 'trackSelectBackward'],
  ['rippleEdit', 'Ripple-Bearbeitung', 'B', 'rippleTrim'],
  ['rollingEdit', 'Rollen-Bearbeitung', 'N', 'rolling'],
  ['rateStretch', 'Rate ausdehnen', 'R', 'rateStretch'],
  ['razor', 'Rasierklinge', 'C', 'razor'],
  ['slip', 'Unterschieben (Slip)', 'Y', 'slip'],
  ['slide', 'Verschieben (Slide)', 'U', 'slide'],
  ['pen', 'Zeichenstift', 'P', 'pen'],
  ['hand', 'Hand-Werkzeug', 'H', null],
  ['zoom', 'Zoom-Werkzeug', 'Z', null],
  ['text', 'Text-Werkzeug', 'T', 'text'],
]

/** The tool in hand is put away by its own key. */
const planTool =
  (wanted: ToolMode) =>
  (state: EditorState): Plan => {
    const mode = state.toolMode === wanted ? 'select' : wanted
    if (mode === state.toolMode) return null
    return [
      state.toolMode === 'track' && { type: 'CLEAR_TRACKING' },
      { type: 'SET_TOOL_MODE', payload: { mode } },
    ]
  }

export const toolCommands: CommandDefinition[] = TOOLS.map(([name, label, keys, mode]) => ({
  id: `tool.${name}`,
  keys,
  label,
  category: 'Werkzeuge',
  ...(mode ? { plan: planTool(mode) } : { placeholder: true, enabled: () => false, run: () => {} }),
}))
