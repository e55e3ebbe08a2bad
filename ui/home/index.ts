export { EditorSettingsDialog } from '@/ui/settings/dialog'
export { Dashboard } from './Dashboard'
export { NewProjectModal } from './dialogs/NewProjectModal'
