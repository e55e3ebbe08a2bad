export * from './apply'
export * from './instances'
export * from './planners'
export * from './times'
