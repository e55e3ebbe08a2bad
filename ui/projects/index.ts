export { create as enterProject } from './actions'
export { lostNow, whileAtWork } from './atWork'
export { type CloudCopy, cloudCopies, cloudCopyOf, setCloudCopy } from './cloudCopies'
export {
  cloudUser,
  isOwnRevision,
  knowsRevisions,
  nextRevision,
  rememberRevision,
  rememberSending,
  setCloudUser,
  wasDeleted,
} from './cloudRevisions'
export { registerProjectCompanion } from './companions'
export { deleteProjects, keepOpened } from './deletion'
export { type HomeProjectEntry, hasPicture } from './entries'
export { madeNowIn, projectFolders, useProjectFolders } from './folders'
export { InlineNameForm } from './InlineNameForm'
export * from './imports'
export { ownProjectOf, tellOtherKept } from './keptState'
export * from './list'
export { PROJECT_RENAMED_EVENT, renameProject } from './names/rename'
export { askProjectTitle, retitleProject } from './names/titles'
export { finishOpenDeletions, openDeletions, pastDeletions } from './openDeletions'
export { isRemovalPending } from './plans'
export { isTombstoned, unentomb, visibleEntries } from './tombstones'
export { useProjects } from './useProjects'
