export { chatTitleFrom, newChatId, newMessageId } from './ids'
export { readFullAnalysis, storeFullAnalysis } from './settings'
export { acceptedMediaKinds, QUESTION_KIND_ICONS, snappedPlace } from './tables'
