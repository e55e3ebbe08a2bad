/*
 * Defines the tools that add a text, picture or camera layer to the open graphic. One factory
 * makes them: it looks up the builder by the tool's name, refuses outside a graphic project, and
 * runs the builder inside `editGraphic`, answering with the new layer's id. The schemas below say
 * what a model may send; the builders turn that input into layers. A new tool therefore needs both
 * an entry among the builders and one in the list, under the same name.
 */
import type { OpenProject } from '@/common/editing'
import { addCameraLayer } from '../../graphics/addCamera'
import { addImageLayer } from '../../graphics/addImage'
import { addTextLayer } from '../../graphics/addText'
import type { GraphicEditRunner } from '../../graphics/runner'
import type { AgentTool, ToolInput } from '../../types'
import { refuse } from '../input'
import { editGraphic, graphicContext } from './context'
import {
  box,
  motionBlur,
  moves,
  numbers,
  opacity,
  pixels,
  rotation,
  roundness,
  shadow,
  string,
  textSteps,
} from './schema'

/**
 * `true` stands among the words because `bold` is another name for fontWeight, and a model then
 * tends to send a switch: bold: true means 700.
 */
const WEIGHTS = { bold: 700, true: 700, normal: 400, regular: 400, light: 300 }
/**
 * The same for `italic` as another name of fontStyle: true gives italic and false gives normal.
 * "kursiv" is the German word.
 */
const STYLES = { true: 'italic', false: 'normal', kursiv: 'italic' }

/**
 * The string returned is the id of the new layer, which the tool hands back to the model.
 */
type BuildLayer = (runner: GraphicEditRunner, input: ToolInput, project: OpenProject) => string

/**
 * `satisfies` checks each builder but keeps the three literal keys, so `layerTool` accepts no name
 * without a builder. A plain Record annotation would let any string through.
 */
export const LAYER_BUILDERS = {
  add_text: addTextLayer,
  // Wrapped because this builder wants the project's media as its third argument, not the project.
  // The state is read at the call, so media added since the start is included.
  add_image: (runner, input, project) => addImageLayer(runner, input, project.state().media),
  add_camera: addCameraLayer,
} satisfies Record<string, BuildLayer>

/**
 * `elsewhere` is appended to the refusal and so brings its own punctuation: add_text points to
 * add_clip for videos, the others pass an empty string. The spread cannot replace the name, as its
 * type leaves that out.
 */
const layerTool = (
  name: keyof typeof LAYER_BUILDERS,
  elsewhere: string,
  tool: Pick<AgentTool, 'description' | 'input' | 'required'>,
): AgentTool => ({
  name,
  ...tool,
  changes: true,
  onlyInGraphics: true,
  run(project, input) {
    // Checked before `editGraphic` starts, so in a film no edit is begun.
    const graphic = graphicContext(project) ?? refuse(`${name} works in a graphic project${elsewhere}`)
    // The annotation gives the builders one common signature; all can then be called with three
    // arguments, and one that needs fewer ignores the rest.
    const build: BuildLayer = LAYER_BUILDERS[name]
    return editGraphic(project, graphic, (runner) => ({ id: build(runner, input, project) }))
  },
})

/**
 * x and y share one schema but differ in meaning: the centre of a text (or its edge, by
 * textAlign), the top-left corner of a picture, the point a camera zooms around. Only the
 * descriptions tell the model so, and they must change together with the builders. Times differ as
 * well: text animations count from the text's own start, camera moves from the start of the
 * graphic.
 */
export const layerTools: readonly AgentTool[] = [
  layerTool('add_text', '; in a video use add_clip with type text', {
    description:
      "Add a TEXT layer to the graphic (graphic projects). x, y: the CENTRE of the text in canvas px from the top-left (with textAlign left, x is its LEFT edge; with right, its right edge). start/duration in seconds (default: the whole graphic). animations: [{property: x|y|scale|opacity|rotation, from, to, start, duration, easing}] — start in seconds from the text's own start. Returns the layer id.",
    input: {
      text: { type: 'string', also: ['content'] },
      fontFamily: { type: 'string', also: ['font'] },
      fontWeight: { type: 'number', also: ['weight', 'bold'], words: WEIGHTS },
      fontSize: { type: 'number', also: ['size'] },
      color: { type: 'string', also: ['fill', 'fontColor', 'textColor'] },
      x: pixels,
      y: pixels,
      textAlign: { type: 'string', enum: ['left', 'center', 'right'], also: ['align'] },
      letterSpacing: { type: 'number', description: 'px between letters' },
      fontStyle: { type: 'string', enum: ['normal', 'italic'], also: ['italic'], words: STYLES },
      opacity,
      rotation,
      ...numbers('start', 'duration'),
      name: string,
      motionBlur,
      text_over_time: textSteps(
        'The words shown from each second on (typing, a counter, changing words), seconds from the text\'s start: [{"at": 0, "text": "L"}, {"at": 0.05, "text": "Lo"}]',
      ),
      blur: { type: 'number', description: 'a fixed blur radius in px' },
      shadow,
      animations: moves,
    },
    required: ['text'],
  }),
  layerTool('add_image', '', {
    description:
      'Add a PICTURE (photo, screenshot, avatar) to the graphic (graphic projects): image = the file name given in the request, x, y, w, h = its box (top-left, canvas px), roundness = corner radius px. start/duration, opacity, blur, shadow and animations [{property: x|y|scale|opacity|rotation|blur, from, to, start, duration, easing}] like a shape.',
    input: {
      image: { type: 'string', also: ['src', 'url'] },
      ...box,
      roundness,
      opacity,
      rotation,
      ...numbers('start', 'duration', 'blur'),
      name: string,
      shadow,
      motionBlur: {},
      animations: moves,
    },
    required: ['image'],
  }),
  layerTool('add_camera', '', {
    description:
      'A camera over the graphic (graphic projects): every layer drawn so far (or the ones named in `layers`, minus `except`) is attached to it, and its moves move them all together — x/y pan, scale zooms in or out around (x, y). Add it AFTER the layers it carries. x, y: the point the zoom happens around, in canvas px from the top-left (default: the centre). The camera lasts the whole graphic: its move times count from the start of the graphic.',
    input: {
      x: pixels,
      y: pixels,
      name: string,
      layers: { description: '"all" (default) or a list of layer names or ids' },
      except: {
        type: 'array',
        items: string,
        description: 'layer names (or ids) the camera leaves where they are, e.g. a background',
      },
      motionBlur: {
        description:
          'true (or a shutter angle up to 720 for longer streaks): the carried layers get real motion blur while the camera moves fast (whip pans, fast zooms)',
      },
      animations: moves,
    },
  }),
]
