export * from './animation'
export * from './fit'
