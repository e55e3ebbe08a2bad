export * from './cutSheet'
export { greyOutPeople, type PersonBox } from './grey'
export { detectSheetRegions, SHEET_REGIONS } from './regions'
export * from './stitch'
