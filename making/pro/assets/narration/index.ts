export { realNarrationDeps } from './deps'
export { type NarrationOutcome, produceNarration } from './produce'
export type { NarrationQuestions } from './types'
export { wordsFromLines } from './words'
