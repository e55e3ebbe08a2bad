/*
 * Gathers the graphic tools into one read-only list, spreading the modules that bring several, and
 * passes `createGraphicTool` on beside that list, not in it.
 */
import type { AgentTool } from '../../types'
import { runGraphicCommand } from './command'
import { draw } from './draw'
import { insertGraphic } from './insert'
import { layerTools } from './layers'
import { listGraphic } from './list'
import { shapeTools } from './shapes'
import { textTools } from './texts'

export { createGraphicTool } from './create'

export const graphicTools: readonly AgentTool[] = [
  draw,
  ...layerTools,
  listGraphic,
  ...shapeTools,
  ...textTools,
  runGraphicCommand,
  insertGraphic,
]
