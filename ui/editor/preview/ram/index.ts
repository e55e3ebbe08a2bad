export { frameAt } from './frames'
export { KeptFrame } from './KeptFrame'
export { barePreviews, capturePreviewFrame } from './photograph'
export { useRamPreview } from './useRamPreview'
