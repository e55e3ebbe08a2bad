export { create as enterProject } from './actions'
export { whileAtWork } from './atWork'
export { type CloudCopy, cloudCopies, cloudCopyOf, setCloudCopy } from './cloudCopies'
export { registerProjectCompanion } from './companions'
export { deleteProjects } from './deletion'
export { type HomeProjectEntry, hasPicture } from './entries'
export { projectFolders, useProjectFolders } from './folders'
export * from './imports'
export {
  changeProjects,
  loadProjects,
  onProjectReturned,
  onProjectsLoaded,
  projectList,
} from './list'
export { folderName } from './names/folderName'
export { PROJECT_RENAMED_EVENT, renameProject } from './names/rename'
export { askProjectTitle, retitleProject } from './names/titles'
export { isRemovalPending, onRemoval } from './removal'
export {
  isTombstoned,
  markDuzProjectDeleted,
  unmarkDuzProjectDeleted,
  visibleEntries,
} from './tombstones'
export { useProjects } from './useProjects'
export { addAutoSaveVersion } from './versions'
