export * from './cutSheet'
export { detectSheetRegions, SHEET_REGIONS } from './regions'
export * from './stitch'
