export * from './commands'
export * from './modes'
