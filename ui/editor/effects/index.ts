export * from './instances'
export * from './planners'
export * from './times'
