export * from './clip'
export * from './fonts'
export * from './timing'
export * from './track'
