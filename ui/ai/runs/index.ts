export { askBeforeClosingOnRuns } from './closing'
export * from './display'
