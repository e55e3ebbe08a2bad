export { AlignPanel } from './AlignPanel'
