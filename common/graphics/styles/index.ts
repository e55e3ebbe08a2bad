export * from './definitions'
export * from './styles'
