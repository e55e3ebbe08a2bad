export { isProjectChatId, legacyPathChatId, projectChatId, projectIdFromChatId } from './ids'
export {
  activeChatId,
  loadChatList,
  saveChatList,
  setActiveChatId,
  subscribeChatList,
  upsertChatListEntry,
  upsertProjectChatEntries,
  upsertProjectChatEntry,
} from './list'
export {
  changeChatMessages,
  loadChatMessages,
  mergeMessagesById,
  moveChatMessages,
  saveChatMessages,
  subscribeChatStorage,
  upsertChatMessages,
} from './messages'
export { finishChatMigration, isChatMigrationDone, migrateLegacyProjectChat } from './migrate'
export { followMovedProjects } from './moved'
export { keysOfPage, OPEN_TURN_KEY, RUN_KEY, writeText } from './page'
export * from './removal'
export {
  aiVideosFor,
  chatTypeFor,
  rememberSentChatType,
  removeChatSettings,
  storeAiVideos,
  storeChatType,
  storedChatMode,
  storedChatType,
} from './settings'
export { TRANSIENT_MESSAGE_FIELDS } from './stored'
export type * from './types'
