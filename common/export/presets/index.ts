export * from './formats'
export * from './presets'
