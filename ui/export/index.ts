export * from './exportPayload'
