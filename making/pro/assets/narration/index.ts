export { realNarrationDeps } from './deps'
export { type NarrationOutcome, type NarrationRecord, produceNarration } from './produce'
export type { NarrationQuestions } from './types'
export { wordsFromLines } from './words'
