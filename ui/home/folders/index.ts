export { FolderBar } from './FolderBar'
export { FolderList } from './FolderList'
export { MoveToFolderDialog } from './MoveToFolderDialog'
