export * from './clipSound'
export * from './loudness'
export * from './trackMix'
export * from './wav'
