import { isRecord } from '@/common/basics'
import {
  applyGraphicCommand,
  asGraphicDocument,
  canRunGraphicCommand,
  getGraphicCommand,
  listGraphicCommands,
} from '@/common/graphics'
import type { AgentTool } from '../../types'
import { isText, listed, refuse, UNCHANGED } from '../input'
import { graphicContext } from './context'

const COMMANDS = listGraphicCommands()

const DESCRIPTION = [
  'Run one command of the composition editor by id, for what the shape tools do not cover',
  '(text, solids, nulls, masks, parenting, track mattes, blend modes, keyframe easing, comp settings, more comps).',
  'Time: layer.stretch {layerIds, stretch %}, layer.reverse, layer.timeRemap.enable / .disable and layer.freezeFrame (precomps),',
  'layer.sequence, layer.precompose, layer.switch {switch: motionBlur | collapse}, keys.setRoving, comp.settings {motionBlur}.',
  'params.compId defaults to the active composition; layer ids come from list_graphic; times (t, inPoint, duration, …)',
  "are ticks, 254016000000 per second; positions are canvas pixels of the layer's anchor point.",
  `Commands: ${COMMANDS.map(({ id, label }) => `${id} (${label})`).join('; ')}.`,
]

export const runGraphicCommand: AgentTool = {
  name: 'gfx_run_command',
  description: DESCRIPTION.join(' '),
  input: {
    id: { type: 'string', description: 'Command id, e.g. layer.new.text.' },
    params: { type: 'object', description: "The command's parameters." },
  },
  required: ['id'],
  changes: true,
  onlyInGraphics: true,
  run(project, { id, params: given }) {
    const doc = asGraphicDocument(project.state().graphicDocument)
    const { compId, t } = graphicContext(project) ?? {}
    if (!isText(id) || !getGraphicCommand(id))
      refuse(`unknown command "${id}". Known: ${listed(COMMANDS.map((command) => command.id))}`)
    // What is told no time means what the user sees.
    const params = { ...(compId && { compId, t }), ...(isRecord(given) && given) }
    const verdict = canRunGraphicCommand(doc, { id, params })
    if (verdict !== true) refuse(`${id}: ${verdict}`)
    if (applyGraphicCommand(doc, { id, params }) === doc) return { id, note: UNCHANGED }
    project.apply([{ type: 'GFX_COMMAND', payload: { id, params } }])
    return { id }
  },
}
