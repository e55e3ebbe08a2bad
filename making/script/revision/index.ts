export { withAdded } from './added'
export * from './flagged'
export * from './length'
export * from './records'
