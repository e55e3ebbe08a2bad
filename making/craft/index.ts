export * from './answers'
export { craftFonts, craftVoices } from './catalog'
export { CRAFT_KINDS, type CraftDecision } from './questions'
export * from './session'
