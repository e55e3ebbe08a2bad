export * from './measure'
export * from './texts'
