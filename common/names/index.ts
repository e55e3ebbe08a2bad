export { type FreeNameOptions, findFreeName, firstFreeName } from './free'
export { DELETED_NAME, DELETED_SUFFIX, type NameCheck, validateProjectName } from './rules'
export { sanitizeName } from './sanitize'
