export * from './delivery'
export * from './languages'
