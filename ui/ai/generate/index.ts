export { keepIn } from './jobs/keep'
export { followMovedProject } from './jobs/orders'
export { lettersAt, maySpeak } from './spokenPrice'
