export * from './boxes'
export * from './edgeCover'
export * from './transformText'
