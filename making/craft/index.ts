export * from './answers'
export { craftFonts, craftVoices } from './catalog'
export type { CraftDecision } from './questions'
export {
  answeredBefore,
  type CraftAnswers,
  type CraftSession,
  isAllAnswered,
  startCraftSession,
} from './session'
