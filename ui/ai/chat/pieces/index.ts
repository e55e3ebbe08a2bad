export { chatTitleFrom, newChatId, newMessageId } from './ids'
export { readFullAnalysis, storeFullAnalysis } from './settings'
export { acceptedMediaKinds, QUESTION_KIND_ICONS, SAVED_ITEM_KINDS, snappedPlace } from './tables'
export { upsertById, waitOrAbort } from './waiting'
