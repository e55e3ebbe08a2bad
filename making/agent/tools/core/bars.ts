import type { EditorAction } from '@/common/editing'
import type { Size } from '@/common/geometry'
import { newShapeOf } from '@/common/layout'
import { type EditorState, isMainTrack, type TimelineClip } from '@/common/project'

/** The main track's clips that would leave black bars in a frame of this size; who put one somewhere else wants it there. */
export function clipsWithBars({ tracks, media }: Pick<EditorState, 'tracks' | 'media'>, frame: Size) {
  const hasBars = (clip: TimelineClip) => {
    const { type, mediaId, locked, props = {} } = clip
    const { posX, posY, scale = 100, clipRect, splitLayout = 'none', fitMode, bgBlur } = props
    const isPlaced = posX || posY || scale < 100 || clipRect || splitLayout !== 'none'
    const isFilled = fitMode === 'cover' || (bgBlur as { enabled?: boolean } | undefined)?.enabled
    if (locked || isPlaced || isFilled || (type !== 'video' && type !== 'image')) return false
    const { width, height } = newShapeOf(clip) ?? media.find(({ id }) => id === mediaId) ?? {}
    return Boolean(width && height) && Math.abs((width! * frame.height) / (height! * frame.width) - 1) > 0.02
  }
  return tracks.flatMap((track) => (isMainTrack(track) && !track.locked ? track.clips.filter(hasBars) : []))
}

export const filling = ({ id: clipId }: TimelineClip): EditorAction => ({
  type: 'UPDATE_CLIP_PROPS',
  payload: { clipId, property: 'fitMode', value: 'cover' },
})
