export { type EffectClip, effectClipsAt } from '@/common/timeline'
export * from './catalogue'
export * from './layer'
export type * from './types'
