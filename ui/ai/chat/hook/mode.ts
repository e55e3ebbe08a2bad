import type { StoredAttachment } from '@/making/chat/messages'
import { type ChatModeId, sendModeFor } from '@/making/chat/modes'
import { gatewayBaseUrl } from '@/ui/ai/backends'
import type { AIChatState } from './types'

type Sending = Pick<AIChatState, 'aiVideos' | 'chatType'>

/** The way that a request goes with these videos. */
export const modeFor = (
  { aiVideos, chatType }: Sending,
  attachments: readonly Pick<StoredAttachment, 'slot'>[],
): ChatModeId =>
  sendModeFor({
    aiVideos,
    chatType,
    hasReference: attachments.some(({ slot }) => slot === 'reference'),
    hasTargets: attachments.some(({ slot }) => slot === 'target'),
    isProOffered: gatewayBaseUrl() !== '',
  }).mode
