export * from './answers'
export { craftFonts, craftVoices } from './catalog'
export type { CraftDecision } from './questions'
export * from './session'
