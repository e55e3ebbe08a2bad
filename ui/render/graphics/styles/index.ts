export { applyLayerStylesToCanvas } from './apply'
export { maxStyleReach, stylePadding } from './reach'
