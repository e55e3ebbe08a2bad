import { compCommands } from './comps'
import { layerCommands } from './layers'
import { maskCommands } from './masks'
import { newLayerCommands } from './newLayers'
import { parentingCommands } from './parenting'
import { precomposeCommands } from './precompose'
import { propertyCommands } from './property'
import { registerGraphicCommand } from './registry'
import { timeCommands } from './times'

const families = [
  compCommands,
  newLayerCommands,
  layerCommands,
  parentingCommands,
  timeCommands,
  precomposeCommands,
  propertyCommands,
  maskCommands,
]

for (const definition of families.flat()) registerGraphicCommand(definition)

export * from './dispatch'
export { checkComp, checkLayer, checkLayers, layerExists, layerIdsOf, wouldCreateParentCycle } from './guards'
export { nextPrecompName } from './precompose'
export {
  copyLinkedPaths,
  isPseudoPropertyPath,
  layerForPath,
  resolveCommandProperty,
  resolveUidPath,
  textSourceProperty,
} from './properties'
export * from './registry'
export { STRETCH_ANCHORS } from './stretchChecks'
export { SEQUENCE_MODES } from './times'
export { insertLayer, updateComp, updateLayer } from './updates'
export { commandTick, isCompatibleValue, keyIdUsable, setValueAtTime, viewTime } from './values'
