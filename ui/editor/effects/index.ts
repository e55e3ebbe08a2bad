export * from './apply'
