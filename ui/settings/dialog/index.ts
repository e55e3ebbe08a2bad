export { EditorSettingsDialog, SettingsDialog } from './SettingsDialog'
