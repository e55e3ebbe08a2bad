export { rankStock } from './stock'
export { takeForSlot } from './take'
