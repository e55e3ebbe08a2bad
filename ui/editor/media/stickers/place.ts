/*
 * Builds sticker clips from three origins, namely own drawings, emoji and GIFs, and turns such a
 * clip into the edits that lay it on the timeline. The builders leave out the start;
 * stickerClipActions adds it along with the scale for the current canvas. A GIF first has to
 * become a medium of the project, so gifFile describes the download and gifClip then needs the
 * finished medium.
 */
import { type EditorAction, layClip } from '@/common/editing'
import { scaleInFrame } from '@/common/frame'
import { canvasOf, type EditorState, type MediaItem, type TimelineClip } from '@/common/project'
import { placeSticker } from '@/common/timeline'
import type { Gif, StockItem } from '@/making/stock'

const SECONDS = 3

/** A clip without its place on the sticker track. */
type Unplaced = Omit<TimelineClip, 'start'>

/**
 * The scale for the frame is spread last and so wins over the one from LOOK.
 */
export function stickerClipActions(state: EditorState, clip: Unplaced, time: number): EditorAction[] {
  const placed = { ...clip, start: time, props: { ...clip.props, ...scaleInFrame(clip, canvasOf(state)) } }
  return layClip(placeSticker(state, placed), placed)
}

const LOOK = { posX: 0, posY: 0, opacity: 100, scale: 100, rotation: 0, animation: 'none' }

export interface OwnSticker {
  id: string
  name: string
  /** Beside the pages. */
  src: string
}

export const ownStickerClip = ({ id, name, src }: OwnSticker): Unplaced => ({
  id: `sticker_${id}_${Date.now()}`,
  type: 'sticker',
  title: name,
  duration: SECONDS,
  props: { ...LOOK, stickerSrc: src, stickerName: name, stickerId: id, fontSize: 240 },
})

/**
 * The id takes the whole first code point, not half a surrogate pair: 😀 gives 1f600. The text must
 * not be empty.
 */
export const emojiClip = (emoji: string): Unplaced => ({
  id: `emoji_${emoji.codePointAt(0)!.toString(16)}_${Date.now()}`,
  type: 'sticker',
  title: emoji,
  duration: SECONDS,
  props: { ...LOOK, emoji, stickerName: emoji, fontSize: 160 },
})

/**
 * Sizes come as text: '356' gives 356, while a missing, unreadable or zero size gives 200.
 */
const pixels = (value: string | undefined) => Number.parseInt(value ?? '', 10) || 200

/** The file behind a GIF, to be brought into the project: the film must not depend on a foreign server. */
export function gifFile({ id, title, images }: Gif): StockItem {
  const { fixed_height: picture, original } = images
  return {
    id: `giphy_${id}`,
    source: 'giphy',
    type: 'image',
    title: title || 'GIPHY Sticker',
    width: pixels(picture?.width),
    height: pixels(picture?.height),
    thumbnail: images.fixed_width_small?.url,
    preview: images.fixed_width_small?.url ?? '',
    downloadUrl: picture?.url ?? original?.url ?? '',
  }
}

export const gifClip = ({ id, images }: Gif, medium: MediaItem): Unplaced => ({
  id: `giphy_${id}_${Date.now()}`,
  type: 'sticker',
  mediaId: medium.id,
  title: medium.name,
  duration: SECONDS,
  thumbnail: null,
  props: {
    ...LOOK,
    isGiphy: true,
    giphyId: id,
    source: 'giphy',
    url: images.fixed_height?.url ?? images.original?.url,
    stillUrl: images.fixed_height_still?.url ?? images.original_still?.url,
    width: medium.width,
    height: medium.height,
  },
})
