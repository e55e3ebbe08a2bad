export { validateProjectName } from '@/common/names'
export { copyProject } from './copyProject'
export { createProject } from './createProject'
export { deleteProject, sweepPendingDeletes } from './deleteProject'
export {
  createFolder,
  deleteFolder,
  isProjectFolder,
  listFolders,
  moveProjectToFolder,
  renameFolder,
  setProjectName,
} from './folders'
export { DETAILS_ASSETS_DIR, FOLDER_MARKER } from './layout'
export { listAllProjects } from './listProjects'
export { acquireLock, releaseLock } from './lock'
export { closeProject, openProject, readProjectDuration } from './openProject'
export { getBasePath, setBasePath } from './root'
export {
  listTrashedProjects,
  purgeExpiredTrash,
  purgeTrash,
  restoreTrashedProject,
  trashProject,
} from './trash'
