export { type CloudProjectSummary, cloudApi } from './cloudApi'
export { openCloudProject } from './open'
export { connectCloud, mergeCloudProjects } from './projectList'
export { syncSavedProject } from './sync'
