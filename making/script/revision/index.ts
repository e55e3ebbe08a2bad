export * from './flagged'
export * from './length'
export * from './records'
