export { EffectControlsPanel } from './effects/EffectControlsPanel'
export { LayerPropertiesPanel } from './layer/LayerPropertiesPanel'
export { LayerFrame } from './shared/InspectorFrame'
export { useSelectedLayers } from './shared/selection'
