import { describeGraphicComp, describeTimelineShapes } from '../../graphics/list'
import type { AgentTool } from '../../types'
import { graphicContext } from './context'
import { CANVAS_COORDS_NOTE } from './schema'

export const listGraphic: AgentTool = {
  name: 'list_graphic',
  description: `List the shapes (layers) of the open graphic with their id, box, colours and animated properties, plus the canvas size and length. ${CANVAS_COORDS_NOTE} A composition shape layer also lists its contents tree (contents): every item's id, kind (group, rect, ellipse, star, polygon, path, fill, stroke, gfill, gstroke, trim, repeater, offset, pucker, roundCorners, zigzag, twist, wiggle, merge), name, path and key params; gfx_run_command prop.set takes "<path>/<param>" (e.g. "<fill path>/color") and shape.item.add / shape.item.* edit the tree. Each composition layer has time: stretch (%, negative = reversed), motionBlur switch, rovingKeys (when any), and on a precomp collapse and timeRemap {enabled, keys}; the comp has motionBlur {enabled, shutterAngle, shutterPhase, samples}. Call it before changing existing shapes: the other tools take these ids.`,
  input: {},
  run(project) {
    const graphic = graphicContext(project)
    return graphic
      ? describeGraphicComp(graphic.doc, graphic.compId, graphic.t)
      : describeTimelineShapes(project.state())
  },
}
