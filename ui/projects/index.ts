export { type ProjectCompanion, registerProjectCompanion } from './companions'
export { type Deletion, deleteProjects } from './deletion'
export { type HomeProjectEntry, hasPicture } from './entries'
export { type FolderAnswer, useProjectFolders } from './folders'
export { changeProjects, onProjectsLoaded } from './list'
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
export { onRemoval, type Removal } from './removal'
export {
  deletedDuzProjectIds,
  isTombstoned,
  markDuzProjectDeleted,
  unmarkDuzProjectDeleted,
  visibleEntries,
} from './tombstones'
export { useProjects } from './useProjects'
export { type AutoSaveVersion, addAutoSaveVersion, autoSaveVersions } from './versions'
