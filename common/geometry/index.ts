export * from './boxes'
export * from './edgeCover'
export * from './guides'
export * from './transformText'
