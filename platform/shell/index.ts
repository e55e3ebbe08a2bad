export { openOutside } from './openOutside'
export {
  folderOfProcess,
  removeFolder,
  removeLeftFolders,
  removeLeftRenderFolders,
} from './render/folder'
export type { RenderWindow } from './render/window'
export { startShell } from './shell'
export type * from './types'
