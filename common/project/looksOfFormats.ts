import { hundredths, isRecord, numberOr } from '@/common/basics'
import { canvasOf } from './canvasSize'
import type { TimelineClip } from './clip'
import { inEachClip } from './eachClip'

type SavedRecord = Readonly<Record<string, unknown>>

interface OldLook {
  frame: { width: number; height: number }
  words?: object
}

/** Clips once kept one look, that of the format they were made in; then those that somebody had made; now each format has its own. */
export const looksOfFormats = (file: SavedRecord): SavedRecord => {
  const canvas = canvasOf(file)
  const sides = [canvas.width, canvas.height]
  const [shorter, longer] = [Math.min(...sides), Math.max(...sides)]

  function looked(clip: TimelineClip): TimelineClip {
    const { home, made, part, looks, became } = (clip.props?.narrowed ?? {}) as Record<string, unknown>
    const withLooks = (...looks: object[]) => ({ ...clip, props: { ...clip.props, narrowed: { looks } } })
    if (Array.isArray(looks) && isRecord(became)) {
      const known = looks as OldLook[]
      const last = became as unknown as OldLook
      const isKnown = known.some(
        ({ frame }) => frame.width * last.frame.height === frame.height * last.frame.width,
      )
      return withLooks(
        ...[...known, ...(isKnown ? [] : [last])].map(({ words = {}, ...look }) => ({ ...look, of: words })),
      )
    }
    if (!isRecord(home) || !isRecord(made)) return clip
    if (isRecord(made.props))
      return withLooks({
        frame: home,
        props: { ...made.props, ...(isRecord(part) && part) },
        keyframes: made.keyframes ?? {},
      })
    // Titles knew how far from the middle they stood, and not how high.
    const width = numberOr(home.width)
    const frame = { width, height: width > shorter ? shorter : longer }
    const posY = hundredths((numberOr(clip.props?.posY) * frame.height) / canvas.height)
    const props = { ...(made.lines as object), posX: numberOr(made.x) * width, posY, scale: made.scale }
    return withLooks({ frame, props, keyframes: {} })
  }
  return inEachClip(looked)(file)
}
