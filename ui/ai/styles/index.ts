export { StylePicker } from './picker/StylePicker'
export { StylePreview } from './picker/StylePreview'
