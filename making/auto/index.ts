export * from './brief'
export * from './manifest'
export type * from './records'
