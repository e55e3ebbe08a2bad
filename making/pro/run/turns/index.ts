export { analyseOwn } from './analyse'
export { compilationTurn } from './clips'
export { narrationTurn } from './narration'
export { narrationBefore } from './spoken'
