export { _forgetChosen, allowChosen } from './chosen'
export { loadConfig, saveConfig } from './config'
export { type FolderName, systemFolder } from './folders'
export { _resetConfigCache, validatePath, validateProjectPath } from './validate'
