export { chatTitleFrom, newChatId, newMessageId } from './ids'
export { fullAnalysis } from './settings'
export { acceptedMediaKinds, QUESTION_KIND_ICONS, snappedPlace } from './tables'
