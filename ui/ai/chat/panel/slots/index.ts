export { AttachmentSlot } from './AttachmentSlot'
export type { AttachmentSlotItem } from './types'
