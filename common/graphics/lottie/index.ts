export * from './document'
export type { LottieAnimation } from './types'
