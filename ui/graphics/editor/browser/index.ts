export { EffectsPresetsPanel } from './EffectsPresetsPanel'
