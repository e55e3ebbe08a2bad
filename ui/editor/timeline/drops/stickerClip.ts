import { mayFail } from '@/common/basics'
import { type EditorAction, layClip } from '@/common/editing'
import { scaleInFrame } from '@/common/frame'
import { canvasOf, type EditorState, type TimelineClip } from '@/common/project'
import { placeSticker } from '@/common/timeline'
import { timeStamp } from '../timeStamp'

interface StickerDragData {
  id: string
  name: string
  src: string
  /** Pixels of the film. */
  size?: number
}

/** What the media panel drags; null for anything else. */
export const readSticker = (data: string): StickerDragData | null =>
  mayFail('[TimelinePanel] Failed to parse sticker data:', () => {
    const sticker = JSON.parse(data)
    return typeof sticker?.id === 'string' && typeof sticker.src === 'string' ? sticker : null
  })

const SECONDS = 3

/** Stickers share the first sticker track that has room for them, wherever they are dropped. */
export function stickerActions(state: EditorState, sticker: StickerDragData, start: number): EditorAction[] {
  const clip: TimelineClip = {
    id: `sticker_${sticker.id}_${timeStamp()}`,
    type: 'sticker',
    title: sticker.name,
    start,
    duration: SECONDS,
    props: {
      stickerSrc: sticker.src,
      stickerName: sticker.name,
      stickerId: sticker.id,
      fontSize: sticker.size ?? 64,
      posX: 0,
      posY: 0,
      opacity: 100,
      scale: 100,
      rotation: 0,
      animation: 'none',
      ...scaleInFrame({}, canvasOf(state)),
    },
  }
  return [...layClip(placeSticker(state, clip), clip), { type: 'SELECT_CLIP', payload: clip.id }]
}
