export { frameAt } from './frames'
export { KeptFrame } from './KeptFrame'
export { barePreviews, capturePreviewFrame, captureReference, untitledPreview } from './photograph'
export { useRamPreview } from './useRamPreview'
