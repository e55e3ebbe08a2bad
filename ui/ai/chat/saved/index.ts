export { SavedItemPicker } from './SavedItemPicker'
export { SavedLibraryView } from './SavedLibraryView'
