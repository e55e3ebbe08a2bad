import { isNumber, isRecord } from '@/common/basics'
import {
  applyGraphicCommand,
  asGraphicDocument,
  canRunGraphicCommand,
  findComp,
  findLayer,
  type GraphicDocument,
  type GraphicView,
  getGraphicCommand,
  graphicViewAt,
  layerValueAt,
  listGraphicCommands,
  REFUSALS,
} from '@/common/graphics'
import { retyped } from '../../graphics/retyped'
import type { AgentTool } from '../../types'
import { isText, listed, refuse, UNCHANGED, withWarnings } from '../input'
import { editGraphic, type GraphicContext, graphicContext } from './context'
import { readingsOf } from './params'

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

interface Call {
  id: string
  params: Record<string, unknown>
}

/** Tells any command what it is for: the layers that are meant, and when. */
const ADDRESS: ReadonlySet<string> = new Set(['compId', 'layerId', 'layerIds', 't'])

/** Parameters that note which of them a command asks for; it may also pass on all that there are. */
function heard(params: Record<string, unknown>, isPassedOn = (_: string | symbol) => true) {
  const known = new Set<string>()
  const get = (all: Record<string, unknown>, name: string) => {
    known.add(name)
    return all[name]
  }
  const ownKeys = (all: object) => Reflect.ownKeys(all).filter(isPassedOn)
  return { known, params: new Proxy(params, { get, ownKeys }) }
}

/** Why a command is refused; of a wrong value or path it tells what would do. */
function refusalOf(doc: GraphicDocument | null, { id, params }: Call, view: GraphicView, verdict: string) {
  const { compId, layerId, path } = params
  if (verdict === REFUSALS.property)
    return `${id} knows no ${path} here — paths are such as transform/opacity, text/size or those that list_graphic tells`
  if (verdict !== REFUSALS.value) return `${id}: ${verdict}`
  const comp = findComp(doc, compId)
  const layer = comp && findLayer(comp, layerId)
  const now =
    layer && isText(path) && params.value !== undefined ? layerValueAt(layer, path, view.time) : null
  if (now !== null) return `${id} can't set ${path} to that — it is ${JSON.stringify(now)} now`
  const { known, params: listening } = heard(params, (name) => ADDRESS.has(String(name)))
  canRunGraphicCommand(doc, { id, params: listening }, view)
  return `${id} can't use these params — it takes ${listed([...known].filter((name) => !ADDRESS.has(name)))}`
}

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
    const readings = readingsOf(id, isRecord(given) ? given : {}).map(({ params: read, notes }) => {
      const params: Record<string, unknown> = { ...(compId && { compId }), ...read }
      // What is told no time means what the user sees.
      const view = graphicViewAt(compId, isNumber(params.t) ? params.t : t)
      return { params, view, notes, verdict: canRunGraphicCommand(doc, { id, params }, view) }
    })
    const { params, view, notes, verdict } = readings.find((one) => one.verdict === true) ?? readings[0]!
    if (verdict !== true) refuse(refusalOf(doc, { id, params }, view, verdict))
    const typed = graphic && id === 'prop.set' ? typedAnew(graphic, params) : []
    if (graphic && typed.length > 0)
      return editGraphic(project, graphic, (runner) => {
        for (const { t, v } of typed) runner.run(id, { ...params, t, value: v })
        return { id }
      })
    const { known, params: listening } = heard(params)
    const after = applyGraphicCommand(doc, { id, params: listening }, view)
    const unknown = Object.keys(params).filter((name) => !known.has(name) && !ADDRESS.has(name))
    if (unknown.length > 0) refuse(`${id} does not take ${listed(unknown)} — it takes ${listed(known)}`)
    if (after === doc) return { id, note: UNCHANGED }
    project.apply([{ type: 'GFX_COMMAND', payload: { id, params, view } }])
    return { id, ...withWarnings(notes) }
  },
}
