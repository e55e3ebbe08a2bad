import { isRecord, numberOr } from '@/common/basics'
import { canvasOf } from './canvasSize'
import type { TimelineClip } from './clip'
import { inEachClip } from './eachClip'

type SavedRecord = Readonly<Record<string, unknown>>

/** Clips once kept one look, that of the format they were made in; now each format has its own. */
export const looksOfFormats = (file: SavedRecord): SavedRecord => {
  const canvas = canvasOf(file)
  const sides = [canvas.width, canvas.height]
  const [shorter, longer] = [Math.min(...sides), Math.max(...sides)]

  function looked(clip: TimelineClip): TimelineClip {
    const { home, made, part } = (clip.props?.narrowed ?? {}) as Record<string, unknown>
    if (!isRecord(home) || !isRecord(made)) return clip
    const withLook = (look: object) => ({ ...clip, props: { ...clip.props, narrowed: { looks: [look] } } })
    if (isRecord(made.props))
      return withLook({
        frame: home,
        props: { ...made.props, ...(isRecord(part) && part) },
        keyframes: made.keyframes ?? {},
      })
    // Titles knew how far from the middle they stood, and not how high.
    const width = numberOr(home.width)
    const frame = { width, height: width > shorter ? shorter : longer }
    const posY = (numberOr(clip.props?.posY) * frame.height) / canvas.height
    const props = { ...(made.lines as object), posX: numberOr(made.x) * width, posY, scale: made.scale }
    return withLook({ frame, props, keyframes: {} })
  }
  return inEachClip(looked)(file)
}
