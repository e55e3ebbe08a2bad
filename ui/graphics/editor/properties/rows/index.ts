export * from './actions'
export { buildLayerPropertyRows, propertyRowsOf } from './build'
export { UNKNOWN_EFFECT } from './effects'
export { defaultFieldSpec, maskFieldSpec, selectorFieldSpec, shapeFieldSpec } from './fields'
export { ALIGN_OPTIONS, CAPS_OPTIONS, MASK_MODE_OPTIONS } from './options'
export { effectParamEditor, styleParamEditor } from './params'

export * from './types'
