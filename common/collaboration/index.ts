export * from './changes'
export * from './content'
export * from './messages'
export * from './roles'
