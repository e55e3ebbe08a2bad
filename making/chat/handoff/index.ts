export {
  lastProRequestIdFrom,
  type ProAttachments,
  proAttachmentsFrom,
  proAttachmentsFromChats,
} from './attachments'
export { fileFromPath, type PathFile, READ_BYTES_UP_TO } from './file'
export { withVideos } from './mix'
export * from './newProject'
export { requestOpenChatTab, takeOpenChatTabRequest } from './openTab'
export { hasPendingAutoRun, pendingAutoRunMode, savePendingAutoRun, takePendingAutoRun } from './pending'
export { handoffMessages, runTargetFor } from './target'
