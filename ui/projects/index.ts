export { type ProjectCompanion, registerProjectCompanion } from './companions'
export { type Deletion, deleteProjects } from './deletion'
export { type HomeProjectEntry, hasPicture } from './entries'
export { type FolderAnswer, useProjectFolders } from './folders'
export {
  cleanTitle,
  isPromptName,
  namesFromListing,
  provisionalProjectName,
  uniqueProjectName,
} from './names/names'
export {
  PROJECT_RENAMED_EVENT,
  type ProjectRenamed,
  type RenameAnswer,
  type RenameRequest,
  renameProject,
} from './names/rename'
export { askProjectTitle, retitleProject } from './names/titles'
export { deletedDuzProjectIds, markDuzProjectDeleted, unmarkDuzProjectDeleted } from './tombstones'
export { useProjects } from './useProjects'
export { type AutoSaveVersion, addAutoSaveVersion, autoSaveVersions } from './versions'
