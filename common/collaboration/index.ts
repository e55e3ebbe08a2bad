export * from './changes'
export * from './content'
export type * from './messages'
export * from './roles'
