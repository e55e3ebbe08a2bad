export * from './filter'
export * from './presets'
