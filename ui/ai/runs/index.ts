export * from './display'
