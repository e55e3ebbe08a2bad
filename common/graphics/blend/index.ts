export * from './pixel'
