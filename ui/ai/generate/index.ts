export { keepIn } from './jobs/keep'
export { followMovedProject } from './jobs/orders'
