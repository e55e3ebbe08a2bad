/*
 * Turns a script into one single change of the open graphic. Parsing gives calls named like the
 * tools that add one kind of layer; the settings of each call are read through that tool's schema,
 * and its builder adds to a runner that all calls share. The parser's errors, the settings reader
 * and the runner use one list of problems, so what can't be read is told while the rest is drawn.
 * The project is changed at the very end, with all of the runner's actions together.
 */
import { messageOf } from '@/common/basics'
import { findComp } from '@/common/graphics'
import { addShapeLayers } from '../../graphics/addShape'
import { GraphicEditRunner } from '../../graphics/runner'
import { parseDrawScript } from '../../script/parse'
import type { AgentTool, FieldSchema, ToolInput } from '../../types'
import { readFields } from '../fields'
import { isText, refuse } from '../input'
import { graphicContext } from './context'
import { LAYER_BUILDERS, layerTools } from './layers'
import { shape } from './schema'

const LANGUAGE = `Draw a whole graphic in ONE call: one script line per layer, first line at the bottom, every value copied from the request.
bg COLOR
rect|ellipse|path|line NAME X Y W H …   (top-left box in canvas px; path also d="SVG data around 0,0")
text NAME "WORDS" X Y …   (X Y = centre)
image NAME FILE X Y W H …
camera X Y …   (after the layers it carries; layers=A,B except=Background)
Settings, in any order: fill=#rrggbb|none stroke=#rrggbb/WIDTH r=RADIUS op=0-100 rot=DEGREES at=START len=SECONDS grad=linear/ANGLE/#a@0,#b@1 or grad=radial/#a@0,#b@1 shadow=#000000/OPACITY/X/Y/BLUR blur=PX blend=multiply mb=on font=Inter/700/48 color=#rrggbb align=left ls=PX italic type="H|He|Hey"/SECONDS
Moves: PROPERTY:FROM>TO@START+SECONDS:EASING with x, y, scale, op, rot, w, h, sw, trimEnd, blur and lin, in, out, inout or hold. x:0>200@0.5+1:out moves the left edge.
scene START LENGTH begins a part of the film: at= then counts from it. repeat FROM TO AT plays scenes again. def NAME settings… and then +NAME reuses settings. # begins a comment.`

/** A line's settings as the tool reads them that draws it alone; one that it can't read is told and left out. */
function readSettings(
  schema: Record<string, FieldSchema>,
  { animations, ...settings }: ToolInput,
  problems: string[],
): ToolInput {
  // Each setting is read by itself, so that a bad value costs no more than itself: of 'rect Box
  // 50% 60 80 20' x is left out, while y, w and h stay.
  const read = Object.entries(settings).map(([name, value]) => {
    try {
      return readFields(schema, { [name]: value }, { notes: problems, path: settings.name })
    } catch (error) {
      problems.push(messageOf(error))
      return {}
    }
  })
  // Moves bypass the schema here and are handed on as they came. Without any, Object.assign skips
  // the undefined and no key is added.
  return Object.assign({}, ...read, animations && { animations })
}

export const draw: AgentTool = {
  name: 'draw',
  description: LANGUAGE,
  input: { script: { type: 'string', description: 'All lines of the graphic.' } },
  required: ['script'],
  changes: true,
  onlyInGraphics: true,
  run(project, { script }) {
    const { doc, compId } = graphicContext(project) ?? refuse('draw works in a graphic project')
    const { width, height } = findComp(doc, compId)!
    const { calls, errors: problems } = parseDrawScript(script, { width, height })
    const runner = new GraphicEditRunner(doc, compId, problems)
    let layers = 0
    for (const { name, arguments: input } of calls) {
      const label = isText(input.name) ? input.name : name
      runner.attempt(label, () => {
        if (name === 'add_shapes') {
          const shapes = (input.shapes as ToolInput[]).map((one) =>
            readSettings(shape.properties!, one, problems),
          )
          layers += addShapeLayers(runner, shapes).length
        } else {
          const { input: schema } = layerTools.find((tool) => tool.name === name)!
          LAYER_BUILDERS[name](runner, readSettings(schema, input, problems), project)
          // Counted after the builder has returned, so a call that throws doesn't add to the
          // number.
          layers++
        }
      })
    }
    // The project is still untouched here, so a script that gave no layer is refused without a
    // step in the history.
    if (layers === 0) refuse(problems.join(' ') || 'not drawn: the script has no lines')
    project.apply(runner.actions)
    return { layers, ...(problems.length > 0 && { problems }) }
  },
}
