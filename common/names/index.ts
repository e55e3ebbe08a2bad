export { fitFileName } from './fit'
export { findFreeName, firstFreeName, freeNameAmong, nextNumbered } from './free'
export * from './projects'
export { asFolderName, DELETED_NAME, DELETED_SUFFIX, validateProjectName } from './rules'
export { sanitizeName } from './sanitize'

/** In the order of people: “Tag 10” comes behind “Tag 2”. */
export const compareNames = new Intl.Collator('de', { numeric: true, sensitivity: 'base' }).compare
