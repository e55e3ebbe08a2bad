export * from './calls'
export { withoutThoughts } from './thoughts'
