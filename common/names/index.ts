export { fitFileName } from './fit'
export { findFreeName, firstFreeName } from './free'
export { DELETED_NAME, DELETED_SUFFIX, validateProjectName } from './rules'
export { sanitizeName } from './sanitize'
