export * from './catalogue'
export * from './params'
