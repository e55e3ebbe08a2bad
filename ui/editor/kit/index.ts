export * from './AspectGlyph'
export * from './ColorInput'
export * from './ColorRow'
export * from './ColorSwatchRow'
export { enlargedToFill } from './enlarged'
export { focusPoint } from './focusPoint'
export {
  changeFormat,
  copiedInFormat,
  coversItsPart,
  inFormat,
  isInPixels,
  placesInFormat,
  takeFormat,
} from './format'
export * from './gradient/GradientEditor'
export * from './hexColor'
export * from './meantWith'
export * from './pickers/FontPicker'
export * from './pickers/HsvColorPicker'
export * from './pickers/hsv'
export * from './pickers/MediaPickerDialog'
export { useThumbnail } from './pickers/thumbnails'
export * from './questions'
export { ResizeHandle } from './ResizeHandle'
export * from './responsivePins'
export { reversedCopy } from './reversedCopy'
export * from './rows'
export * from './SidePanelBody'
export * from './SplitPanes'
export * from './sections'
export * from './splitSizes'
export { TextEntry } from './TextEntry'
export * from './TroubleNote'
export * from './windowSize'
export { whileNothingIsEdited } from './work'
