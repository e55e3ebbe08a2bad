import { isRecord } from '@/common/basics'
import {
  applyGraphicCommand,
  asGraphicDocument,
  canRunGraphicCommand,
  findComp,
  getGraphicCommand,
  graphicViewAt,
  listGraphicCommands,
} from '@/common/graphics'
import { retyped } from '../../graphics/retyped'
import type { AgentTool } from '../../types'
import { isText, listed, refuse, UNCHANGED } from '../input'
import { editGraphic, type GraphicContext, graphicContext } from './context'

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

/** Without a time, new words are meant for the whole text. */
function typedAnew({ doc }: GraphicContext, { compId, layerId, path, value, t }: Record<string, unknown>) {
  const comp = findComp(doc, compId)
  const isWords = path === 'text/content' && isText(value) && t === undefined
  return comp && isWords ? retyped(comp, layerId, value) : []
}

export const runGraphicCommand: AgentTool = {
  name: 'gfx_run_command',
  description: DESCRIPTION.join(' '),
  input: {
    id: {
      type: 'string',
      also: ['command_id', 'commandId', 'command'],
      description: 'Command id, e.g. layer.new.text.',
    },
    params: { type: 'object', also: ['args'], description: "The command's parameters." },
  },
  required: ['id'],
  changes: true,
  onlyInGraphics: true,
  run(project, { id, params: given }) {
    const doc = asGraphicDocument(project.state().graphicDocument)
    const graphic = graphicContext(project)
    const { compId = null, t } = graphic ?? {}
    if (!isText(id) || !getGraphicCommand(id))
      refuse(`unknown command "${id}". Known: ${listed(COMMANDS.map((command) => command.id))}`)
    const params = { ...(compId && { compId }), ...(isRecord(given) && given) }
    // What is told no time means what the user sees.
    const view = graphicViewAt(compId, t)
    const verdict = canRunGraphicCommand(doc, { id, params }, view)
    if (verdict !== true) refuse(`${id}: ${verdict}`)
    const typed = graphic && id === 'prop.set' ? typedAnew(graphic, params) : []
    if (graphic && typed.length > 0)
      return editGraphic(project, graphic, (runner) => {
        for (const { t, v } of typed) runner.run(id, { ...params, t, value: v })
        return { id }
      })
    if (applyGraphicCommand(doc, { id, params }, view) === doc) return { id, note: UNCHANGED }
    project.apply([{ type: 'GFX_COMMAND', payload: { id, params, view } }])
    return { id }
  },
}
