import type { EditorAction } from '@/common/editing'
import type { ResponsivePlacement } from '@/common/frame'
import { isPinned } from '@/common/motion'
import { canvasOf, type EditorState, findClip, type TimelineClip } from '@/common/project'
import { defaultTextMeasure } from '@/common/text'
import { laidOutAnew, titleHeight, widthsOf } from '@/common/titles'

const sizeOf = (title: TimelineClip) =>
  `${widthsOf(title, defaultTextMeasure()).line * (title.props?.scale ?? 100)} ${titleHeight(title)}`

/** Titles that are held at a side stay beside it, each by its own width, with other letters or another box than before. */
export const heldAnew = (state: EditorState, before: readonly TimelineClip[]): EditorAction[] =>
  before.flatMap((old) => {
    const clip = findClip(state.tracks, old.id)?.clip
    const held = clip?.props?.responsive as ResponsivePlacement | undefined
    const isBeside = clip?.type === 'text' && held?.isFitted && !isPinned(clip)
    if (!isBeside || sizeOf(clip) === sizeOf(old)) return []
    const props = laidOutAnew(old, clip, canvasOf(state))
    const payload = { clipId: clip.id, props }
    return Object.keys(props).length > 0 ? [{ type: 'UPDATE_CLIP_PROPS', payload }] : []
  })
