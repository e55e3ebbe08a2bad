export { AIChatSection } from './AIChatSection'
