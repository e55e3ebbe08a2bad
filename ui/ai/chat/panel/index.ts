export { AIChatSection } from './AIChatSection'
export { useDeferredSend, useDueChat } from './composer/useDeferredSend'
