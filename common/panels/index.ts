export * from './inspector'
