export * from './job'
export { isJobRunner, sendsJobsToPc } from './mode'
export * from './run'
