import type { EditorState, ToolMode } from '@/common/project'
import type { CommandDefinition, Plan } from '../context'

const TOOLS: [name: string, label: string, mode: ToolMode | null][] = [
  ['select', 'Auswahl-Werkzeug', 'select'],
  ['trackSelectForward', 'Spurauswahl vorwärts', 'trackSelectForward'],
  ['trackSelectBackward', 'Spurauswahl rückwärts', 'trackSelectBackward'],
  ['rippleEdit', 'Ripple-Bearbeitung', 'rippleTrim'],
  ['rollingEdit', 'Rollen-Bearbeitung', 'rolling'],
  ['rateStretch', 'Rate ausdehnen', 'rateStretch'],
  ['razor', 'Rasierklinge', 'razor'],
  ['slip', 'Unterschieben (Slip)', 'slip'],
  ['slide', 'Verschieben (Slide)', 'slide'],
  ['pen', 'Zeichenstift', null],
  ['hand', 'Hand-Werkzeug', null],
  ['zoom', 'Zoom-Werkzeug', null],
  ['text', 'Text-Werkzeug', 'text'],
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

export const toolCommands: CommandDefinition[] = TOOLS.map(([name, label, mode]) => ({
  id: `tool.${name}`,
  label,
  category: 'Werkzeuge',
  ...(mode ? { plan: planTool(mode) } : { placeholder: true, enabled: () => false, run: () => {} }),
}))
