export { giveKeys, type KeyConflict } from './giveKeys'
export { ResetShortcuts } from './ResetShortcuts'
export { EditorSettingsDialog, SettingsDialog } from './SettingsDialog'
export { SettingsLink } from './SettingsLink'
