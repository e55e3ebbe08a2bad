export * from './masks'
export * from './matrix'
export * from './transform'
