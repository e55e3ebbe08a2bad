export { allowChosen } from './chosen'
export { loadConfig, saveConfig, usualProjectsFolder } from './config'
export { type FolderName, openedByDesktop, systemFolder } from './folders'
export { _resetConfigCache, validatePath } from './validate'
