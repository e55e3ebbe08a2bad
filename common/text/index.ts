export * from './boxes'
export * from './effects'
export * from './fonts'
export * from './outline'
