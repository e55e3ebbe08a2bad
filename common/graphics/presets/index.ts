export { readPreset } from './read'
export { layerToPreset } from './save'
export * from './types'
