export type { ProjectHandlers } from './actions'
export { ProjectGrid, type ViewMode } from './ProjectGrid'
export { ProjectsHeader } from './ProjectsHeader'
