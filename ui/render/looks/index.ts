export * from './crop'
export * from './filter'
export * from './presets'
