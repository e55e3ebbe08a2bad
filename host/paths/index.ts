export { _forgetChosen, allowChosen } from './chosen'
export { loadConfig, saveConfig, usualProjectsFolder } from './config'
export { type FolderName, openedByDesktop, systemFolder } from './folders'
export { _resetConfigCache, validatePath, validateProjectPath } from './validate'
