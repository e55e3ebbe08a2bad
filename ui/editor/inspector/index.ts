export { EffectParamControl } from './effects/ParamControl'
export { useClip } from './panel/ClipContext'
export { InspectorPanel } from './panel/InspectorPanel'
export { ClipPropertyRow } from './panel/PropertyRow'
