export { openOutside } from './openOutside'
export { folderOfProcess, removeFolder, removeLeftFolders, removeLeftRenderFolders } from './render/folder'
export { startShell } from './shell'
export type * from './types'
