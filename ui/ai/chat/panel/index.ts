export { AIChatSection, type AIChatSectionProps } from './AIChatSection'
