export { EffectParamControl } from './effects/ParamControl'
export { InspectorPanel } from './panel/InspectorPanel'
