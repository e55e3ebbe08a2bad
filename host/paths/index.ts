export { type FolderName, systemFolder } from './folders'
export { _resetConfigCache, validatePath, validateProjectPath } from './validate'
