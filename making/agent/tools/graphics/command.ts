/*
 * Lets a model run any command of the composition editor by its id, and turns loose parameters
 * into a call that the editor accepts. The parameters are read in one or more ways, the editor
 * gives its verdict on each reading, and the first accepted one goes on; if there is none, a
 * refusal is worded from the first. An accepted call is tried on the document before it is applied
 * to the project, which shows parameters that it ignored, calls that change nothing and moves that
 * were left behind. New words for a whole text take a way of their own through editGraphic.
 */
import { clamp, hundredths, isNumber, recordIn } from '@/common/basics'
import {
  applyGraphicCommand,
  BLEND_MODES,
  canRunGraphicCommand,
  checkLayers,
  findComp,
  type GraphicDocument,
  type GraphicView,
  getGraphicCommand,
  graphicViewAt,
  LAYER_STYLE_DEFS,
  layerIn,
  layerPropertyAt,
  layerValueAt,
  leavesOf,
  listGraphicCommands,
  REFUSALS,
  TEXT_ANIMATOR_PROPERTIES,
  TEXT_SELECTOR_KIND_LABELS,
} from '@/common/graphics'
import { isSameTime } from '@/common/project'
import { frameToTicks, ticksToSeconds } from '@/common/time'
import { retyped } from '../../graphics/retyped'
import type { AgentTool } from '../../types'
import { atPlayhead, isText, listed, refuse, UNCHANGED, withWarnings } from '../input'
import { editGraphic, type GraphicContext, graphicContext } from './context'
import { readingsOf } from './params'

const COMMANDS = listGraphicCommands()

/**
 * Joined by spaces into one text for the model. The commands at its end come from the editor's own
 * list, while the hints before them are written by hand and have to follow changes of the
 * commands.
 */
const DESCRIPTION = [
  'Run one command of the composition editor by id, for what the shape tools do not cover',
  '(text, solids, nulls, masks, parenting, track mattes, blend modes, keyframe easing, comp settings, more comps).',
  'Time: layer.shift {layerId, delta} lets a layer come later or earlier with its moves, layer.timing {layerId, inPoint, outPoint} only cuts it; layer.stretch {layerIds, stretch %}, layer.reverse, layer.timeRemap.enable / .disable and layer.freezeFrame (precomps),',
  'layer.sequence, layer.precompose, layer.switch {switch: motionBlur | collapse}, keys.setRoving, comp.settings {motionBlur}.',
  'mask.add {layerId, path: {vertices}} counts pixels from the position of its layer; keys.easyEase {layerId, path, side: both | in | out} and the like mean all keys of a property, with t one.',
  'params.compId defaults to the active composition; layer ids come from list_graphic; times (t, inPoint, duration, …)',
  "are ticks, 254016000000 per second; positions are canvas pixels of the layer's anchor point.",
  `Commands: ${COMMANDS.map(({ id, label }) => `${id} (${label})`).join('; ')}.`,
]

/** What nobody outside could guess of a command's parameters. */
const FORMS: Readonly<Record<string, string>> = {
  'layer.new.shape': 'shape is {type}, with type rect, ellipse, star or polygon; add_shapes draws any',
  'effect.add': 'list_effects has the ids',
  'layer.matte.set': 'matte is {layerId, mode} or null, with mode alpha, alphaInverted, luma or lumaInverted',
  'layer.blendMode': `mode is one of ${listed(BLEND_MODES.map(({ id }) => id))}`,
  'layer.switch': 'switch is visible, solo, locked, shy, fx, collapse or motionBlur, and value true or false',
  'style.enable': `style is one of ${listed(LAYER_STYLE_DEFS.map(({ name }) => name))}, and enabled true or false`,
  'text.animator.add': `properties is a list of ${listed(TEXT_ANIMATOR_PROPERTIES.map(({ name }) => name))}`,
  'text.selector.add': `kind is one of ${listed(Object.keys(TEXT_SELECTOR_KIND_LABELS))}`,
  'preset.apply': 'presets are files of the user, so let layers move by animate_shape',
}

/**
 * For layer.blendMode this gives "it takes mode: mode is one of normal, dissolve" and so on; a
 * command without an entry in FORMS ends after the names.
 */
const takes = (id: string, names: Iterable<string>) =>
  `it takes ${listed(names)}${FORMS[id] ? `: ${FORMS[id]}` : ''}`

interface Call {
  id: string
  params: Record<string, unknown>
}

/** Tells any command what it is for: the layers that are meant, and when. */
const ADDRESS: ReadonlySet<string> = new Set(['compId', 'layerId', 'layerIds', 't'])

/** Parameters that note which of them a command asks for; it may also pass on all that there are. */
function heard(params: Record<string, unknown>, isPassedOn = (_: string | symbol) => true) {
  // Still empty when it is returned: it fills while a command reads the parameters, so it may be
  // looked at only after that.
  const known = new Set<string>()
  const get = (all: Record<string, unknown>, name: string) => {
    known.add(name)
    return all[name]
  }
  // A command that copies its parameters by spreading asks for the keys first and then reads each.
  // Unfiltered, that makes every name known, which is right where all are passed on; filtered to
  // ADDRESS, it keeps the caller's wrong names out of what the command is said to take.
  const ownKeys = (all: object) => Reflect.ownKeys(all).filter(isPassedOn)
  return { known, params: new Proxy(params, { get, ownKeys }) }
}

/** Why a command is refused; of a wrong value or path it tells what would do. */
function refusalOf(doc: GraphicDocument | null, { id, params }: Call, view: GraphicView, verdict: string) {
  const { compId, layerId, layerIds, path } = params
  if (verdict === REFUSALS.property)
    return `${id} knows no ${path} here — paths are such as transform/opacity, text/size or those that list_graphic tells`
  // If all the layers named do exist, the trouble is not the ids but that the command wants a
  // single one.
  if (verdict === REFUSALS.layer && Array.isArray(layerIds) && checkLayers(doc!, compId, layerIds) === true)
    return `${id} takes one layerId — call it for each layer`
  if (verdict === REFUSALS.layer)
    return `${id} finds no such layer in this composition — give layerId or layerIds as list_graphic names them; one of another composition needs its compId, too`
  // A locked layer is not a matter of form, so the hint on parameters is left out there.
  if (verdict !== REFUSALS.value)
    return `${id}: ${verdict}${FORMS[id] && verdict !== REFUSALS.locked ? ` — ${FORMS[id]}` : ''}`
  const layer = layerIn(doc, compId, layerId)
  const now =
    layer && isText(path) && params.value !== undefined ? layerValueAt(layer, path, view.time) : null
  // The present value shows which kind is wanted: "bold" for text/weight is answered with 400.
  if (now !== null) return `${id} can't set ${path} to that — it is ${JSON.stringify(now)} now`
  // The check is run once more, only to hear which names it asks for; its verdict is known already
  // and not used. Address names are dropped from the list, as any command may get them.
  const { known, params: listening } = heard(params, (name) => ADDRESS.has(String(name)))
  canRunGraphicCommand(doc, { id, params: listening }, view)
  const names = [...known].filter((name) => !ADDRESS.has(name))
  return `${id} can't use these params — ${takes(id, names)}`
}

/** When a value is set that moves: at the playhead, while its layer is there. At any other time nobody would see it. */
function keyTime({ doc, t }: GraphicContext, { compId, layerId, path, t: given }: Call['params']) {
  const comp = findComp(doc, compId)
  const layer = layerIn(doc, compId, layerId)
  // A time that was given is kept, and a property without keys needs none.
  const isMoving = given === undefined && layer && isText(path) && layerPropertyAt(layer, path)?.keys.length
  // The last time allowed is one frame before the layer's end, because at the end itself it no
  // longer shows: at 25 fps, a layer from 3 to 5 s takes a key from 3 to 4.96 s, and a playhead at
  // 0 gives 3.
  return isMoving ? clamp(t, layer.inPoint, layer.outPoint - frameToTicks(1, comp!.fps)) : null
}

/** Nobody outside knows the names of keys: they are meant by their property, and by a time where it is only one. */
function withKeys(doc: GraphicDocument | null, { id, params }: Call): Call['params'] {
  const { path, t, ...others } = params
  const comp = findComp(doc, params.compId)
  const layer = layerIn(doc, params.compId, params.layerId)
  const keys = (layer && isText(path) && id.startsWith('keys.') && layerPropertyAt(layer, path)?.keys) || []
  // Half a frame of play on either side, 0.02 s at 25 fps, lets a rounded time still find its key.
  // Without a numeric t, all keys of the property are meant.
  const isMeant = (time: number) => !isNumber(t) || Math.abs(time - t) < frameToTicks(1, comp!.fps) / 2
  const keyRefs = keys
    .filter((key) => isMeant(key.t))
    .map((key) => ({ layerId: layer!.id, path, keyId: key.id }))
  // With no key found the parameters stay as they were, so that the refusal speaks of what was
  // given.
  return keyRefs.length > 0 ? { keyRefs, ...others } : params
}

/** Told of a layer that begins later or ends elsewhere, while its moves stay where they were. */
function leftMoves(docs: readonly (GraphicDocument | null)[], { compId, layerId }: Call['params']): string[] {
  // Takes the document before and after the command, in this order.
  const [old, now] = docs.map((doc) => layerIn(doc, compId, layerId))
  if (!old || !now) return []
  const [from, to, end] = [old.inPoint, now.inPoint, old.outPoint].map(ticksToSeconds)
  const keys = leavesOf(now.root).flatMap((leaf) => leaf.keys)
  // Only a later start cuts moves off, and only if a key now lies before it.
  const isCut = to! > from! && keys.some(({ t }) => t < now.inPoint)
  // A key on the old end is taken as the end of a way out. Both are compared in seconds by
  // isSameTime, not by equal ticks.
  const isLeft = now.outPoint !== old.outPoint && keys.some(({ t }) => isSameTime(ticksToSeconds(t), end!))
  const cut = `its moves began before ${to}s and are cut off there: to let it come later with them, set its inPoint back to ${from}, then call layer.shift with delta ${to! - from!}`
  const by = hundredths(ticksToSeconds(now.outPoint) - end!)
  const left = `its way out stays where it was: animate_shape with the same moves ${Math.abs(by)}s ${by > 0 ? 'later' : 'earlier'} lets it leave at its new end`
  // Both sentences are always built; those whose condition is false drop out here as they are no
  // text.
  return [isCut && cut, isLeft && left].filter(isText)
}

/** Without a time, new words are meant for the whole text. */
function typedAnew({ doc }: GraphicContext, { compId, layerId, path, value, t }: Record<string, unknown>) {
  const comp = findComp(doc, compId)
  // With a t the caller means one key, and the ordinary prop.set does that. An empty list sends
  // the call that way, too.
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
    // One id or a list will do; the first layer named decides which graphic is meant.
    const graphic = graphicContext(project, [given?.layerId ?? given?.layerIds].flat()[0])
    const { doc = null, compId = null, t } = graphic ?? {}
    if (!isText(id) || !getGraphicCommand(id))
      refuse(`unknown command "${id}". Known: ${listed(COMMANDS.map((command) => command.id))}`)
    // A new composition is like the one that shows, as far as nobody says otherwise.
    const { width, height, fps, duration, background } = findComp(doc, compId) ?? {}
    const alike = id === 'comp.new' && width ? { width, height, fps, duration, background } : {}
    const readings = readingsOf(id, recordIn(given)).map(({ params: read, notes }) => {
      // Later parts win: what the caller gave overrides the copied settings and the active
      // composition.
      const named: Record<string, unknown> = { ...alike, ...(compId && { compId }), ...read }
      // What is told no time means what the user sees.
      // What is hung on something that flies in belongs beside it as that is seen.
      const parent = id === 'layer.parent.set' && layerIn(doc, compId, named.parentId)
      const seen = parent ? (parent.inPoint + parent.outPoint) / 2 : t
      const view = graphicViewAt(compId, isNumber(named.t) ? named.t : seen)
      const verdictOn = (params: Call['params']) => canRunGraphicCommand(doc, { id, params }, view)
      // The keys are looked up only if the call isn't accepted as it stands, so one that names its
      // keyRefs properly is left alone.
      const params = verdictOn(named) === true ? named : withKeys(doc, { id, params: named })
      return { params, view, notes, verdict: verdictOn(params) }
    })
    // If every reading fails, the first one explains why.
    const { params, view, notes, verdict } = readings.find((one) => one.verdict === true) ?? readings[0]!
    if (verdict !== true) refuse(refusalOf(doc, { id, params }, view, verdict))
    const typed = graphic && id === 'prop.set' ? typedAnew(graphic, params) : []
    if (graphic && typed.length > 0)
      return editGraphic(project, graphic, (runner) => {
        // One prop.set for each time at which the text has words to change, all within a single
        // edit.
        for (const { t, v } of typed) runner.run(id, { ...params, t, value: v })
        return { id }
      })
    const moving = graphic && id === 'prop.set' ? keyTime(graphic, params) : null
    if (moving !== null) {
      // Written into the parameters before the trial run, so that the trial and the applied
      // command use the same time. The record was built above, so the caller's own is untouched.
      params.t = moving
      notes.push(`${atPlayhead([String(params.path)])} — animate_shape changes the move`)
    }
    const { known, params: listening } = heard(params)
    const after = applyGraphicCommand(doc, { id, params: listening }, view)
    // Needs the trial run before it, since known fills only as the command reads. Names in ADDRESS
    // are let pass, because compId may have been added here and not by the caller.
    const unknown = Object.keys(params).filter((name) => !known.has(name) && !ADDRESS.has(name))
    if (unknown.length > 0) refuse(`${id} does not take ${listed(unknown)} — ${takes(id, known)}`)
    // A command that changes nothing hands back the very same document, so comparing the objects
    // is enough.
    if (after === doc) return { id, note: UNCHANGED }
    if (id === 'layer.timing') notes.push(...leftMoves([doc, after], params))
    // The project gets the plain parameters, not the listening proxy, with the view they were
    // checked in.
    project.apply([{ type: 'GFX_COMMAND', payload: { id, params, view } }])
    return { id, ...withWarnings(notes) }
  },
}
