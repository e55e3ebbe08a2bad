export { StylePicker } from './picker/StylePicker'
