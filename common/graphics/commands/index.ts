/*
 * Brings the command families together, registers their commands under a menu and re-exports what
 * other folders use from this one. Registering is a side effect of loading this module: importing
 * keys or masks directly builds their commands but does not register them. A new family therefore
 * has to be entered in the table below before its commands can be found in the registry.
 */
import { compCommands } from './comps'
import { effectCommands } from './effects'
import { expressionCommands } from './expressions'
import { keyCommands } from './keys'
import { layerCommands } from './layers'
import { maskCommands } from './masks'
import { newLayerCommands } from './newLayers'
import { parentingCommands } from './parenting'
import { precomposeCommands } from './precompose'
import { presetCommands } from './presets'
import { propertyCommands } from './property'
import { type GraphicChange, registerGraphicCommand } from './registry'
import { shapeDrawCommands } from './shapeDraw'
import { shapeItemCommands } from './shapeItems'
import { styleCommands } from './styles'
import { textAnimatorCommands } from './textAnimators'
import { textConvertCommands } from './textConvert'
import { timeCommands } from './times'

/**
 * Pairs a menu path, outermost name first, with the commands that belong there. Several families
 * may share a path, as with Ebene, and they are registered in the order of this table.
 */
const families: readonly [menu: readonly string[], family: readonly GraphicChange[]][] = [
  [['Komposition'], compCommands],
  [['Ebene', 'Neu'], newLayerCommands],
  [['Ebene'], layerCommands],
  [['Ebene'], parentingCommands],
  [['Ebene', 'Zeit'], timeCommands],
  [['Ebene'], precomposeCommands],
  [['Animation'], propertyCommands],
  [['Ebene'], maskCommands],
  [['Animation', 'Text animieren'], textAnimatorCommands],
  [['Ebene'], textConvertCommands],
  [['Ebene', 'Inhalt hinzufügen'], shapeItemCommands],
  [['Ebene', 'Inhalt hinzufügen'], shapeDrawCommands],
  [['Animation'], keyCommands],
  [['Effekt'], effectCommands],
  [['Ebene', 'Ebenenstile'], styleCommands],
  [['Animation'], presetCommands],
  [['Animation'], expressionCommands],
]

// The spread stands last so that a command's own menu wins over that of its family: switchLayer
// gives Ebene, Schalter and is not placed directly under Ebene.
for (const [menu, family] of families)
  for (const change of family) registerGraphicCommand({ menu, ...change })

export * from './dispatch'
export { takesEffects } from './effects'
export * from './guards'
export { keyRefsOf } from './keyRefs'
export type { KeyRef } from './keys'
export { nextLayerName } from './newLayers'
export { timeSeen } from './parenting'
export { nextPrecompName } from './precompose'
export {
  copyLinkedPaths,
  isPseudoPropertyPath,
  layerForPath,
  layerPropertyAt,
  resolveCommandProperty,
  resolveUidPath,
  textSourceProperty,
} from './properties'
export * from './registry'
export { LARGEST_SIDE } from './settings'
export * from './shapeHandles'
export { STRETCH_ANCHORS } from './stretchChecks'
export { shiftPointValues, textConversionOf } from './textConvert'
export { SEQUENCE_MODES } from './times'
export { insertLayer, updateComp, updateLayer } from './updates'
export { commandTick, isCompatibleValue, keyIdUsable, setValueAtTime } from './values'
