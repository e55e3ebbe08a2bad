export type { ProjectHandlers } from './actions'
export { ProjectGrid } from './ProjectGrid'
export { ProjectsHeader, VIEW_MODES } from './ProjectsHeader'
