import { mayFail } from '@/common/basics'
import type { OwnSticker } from '@/ui/editor/media'

/** What the media panel drags; null for anything else. */
export const readSticker = (data: string): OwnSticker | null =>
  mayFail('[TimelinePanel] Failed to parse sticker data:', () => {
    const sticker = JSON.parse(data)
    return typeof sticker?.id === 'string' && typeof sticker.src === 'string' ? sticker : null
  })
