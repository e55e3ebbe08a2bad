export { Dashboard } from './Dashboard'
export { EditorSettingsDialog } from './settings'
