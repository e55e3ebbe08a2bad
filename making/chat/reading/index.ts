export { readMessage } from './ask'
export { READING_PROMPT } from './question'
export { isNewFilm, musicIn, type Reading, readingIn, YOU_DECIDE } from './reading'
export type { Situation } from './situation'
