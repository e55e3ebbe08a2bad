import type { StoredAttachment } from '@/making/chat/messages'
import { type ChatModeId, sendModeFor } from '@/making/chat/modes'
import { gatewayBaseUrl } from '@/ui/ai/backends'
import type { AIChatInputs, AIChatState } from './types'

export function modeFor(
  { aiVideos, chatType }: Pick<AIChatState, 'aiVideos' | 'chatType'>,
  attachments: readonly Pick<StoredAttachment, 'slot'>[],
  agent: AIChatInputs['agent'],
): ChatModeId {
  // Films have no place in an open graphic.
  if (agent?.state().graphicDocument) return 'standard'
  return sendModeFor({
    aiVideos,
    chatType,
    hasReference: attachments.some(({ slot }) => slot === 'reference'),
    hasTargets: attachments.some(({ slot }) => slot === 'target'),
    isProOffered: gatewayBaseUrl() !== '',
  }).mode
}
