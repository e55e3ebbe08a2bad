export { asksForChange } from './changes'
export * from './commands'
export * from './modes'
