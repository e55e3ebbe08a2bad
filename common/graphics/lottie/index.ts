export * from './document'
export * from './timeline'
export type { LottieAnimation } from './types'
