export { AIChatSection } from './AIChatSection'
export { useDeferredSend, useWaitingChats } from './composer/useDeferredSend'
