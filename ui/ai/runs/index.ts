export { askBeforeClosing } from './closing'
export * from './display'
