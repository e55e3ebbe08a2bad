export * from './answers'
export { craftFonts, craftVoices } from './catalog'
export { type CraftDecision, optionsIn } from './questions'
export * from './session'
