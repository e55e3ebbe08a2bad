export { compilationTurn } from './clips'
export { narrationTurn, withSpoken } from './narration'
export { spokenBefore } from './spoken'
