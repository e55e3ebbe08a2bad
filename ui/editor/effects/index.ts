export * from './apply'
export * from './browser'
