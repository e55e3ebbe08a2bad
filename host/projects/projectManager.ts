export { validateProjectName } from '@/common/names'
export { DETAILS_ASSETS_DIR, FOLDER_MARKER } from './disk/layout'
export { acquireLock, checkLock, releaseLock } from './disk/lock'
export { getBasePath, setBasePath } from './disk/root'
export { closeProject, openProject, readProjectDuration } from './opening/openProject'
export { copyProject } from './shelf/copyProject'
export { createProject, settleProject } from './shelf/createProject'
export { deleteProject, sweepPendingDeletes } from './shelf/deleteProject'
export {
  createFolder,
  deleteFolder,
  listFolders,
  moveProjectToFolder,
  renameFolder,
  setProjectName,
} from './shelf/folders'
export { listAllProjects } from './shelf/listProjects'
export { restoreTrashedProject } from './shelf/restore'
export { listTrashedProjects, purgeExpiredTrash, purgeTrash, trashProject } from './shelf/trash'
