export * as particleEffects from './emitters'
