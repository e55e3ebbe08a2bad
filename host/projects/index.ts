export { type AssetDest, resolveAssetDest } from './assetDest'
export * as assetRegistry from './assetRegistry'
export { registerProjectHandlers } from './handlers'
export * as projectManager from './projectManager'
export { getBasePath } from './root'
export {
  followCurrentProject,
  getCurrentProject,
  getCurrentProjectPath,
  isCurrentProject,
  refusalToWrite,
  setCurrentProject,
} from './session'
export * as timelineManager from './timelineManager'
