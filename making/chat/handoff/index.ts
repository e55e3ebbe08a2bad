export {
  lastProRequestIdFrom,
  type ProAttachments,
  proAttachmentsFrom,
  proAttachmentsFromChats,
} from './attachments'
export { fileAt } from './file'
export { withVideos } from './mix'
export * from './newProject'
export { requestOpenChatTab, takeOpenChatTabRequest } from './openTab'
export { handoffMessages, runTargetFor } from './target'
