export { EffectControlsPanel } from './effects/EffectControlsPanel'
export { LayerPropertiesPanel } from './layer/LayerPropertiesPanel'
export { useSelectedLayers } from './shared/selection'
