import { hundredths, isRecord, numberOr, pick } from '@/common/basics'
import { canvasOf } from './canvasSize'
import type { ClipProps, TimelineClip } from './clip'
import { inEachClip } from './eachClip'

type SavedRecord = Readonly<Record<string, unknown>>

interface OldLook {
  frame: { width: number; height: number }
  props: ClipProps
  keyframes: object
  words?: object
}

/** As clips have kept them before: the look of the format they were made in, or those that somebody had made. */
interface OldLooks {
  home?: OldLook['frame']
  made?: Partial<OldLook> & { x?: number; scale?: number; lines?: object }
  part?: object
  looks?: OldLook[]
  became?: OldLook
}

/** Looks didn't say these, which were the same in all formats. */
const SHARED = ['textBoxWidth', 'responsivePin']

const ratioOf = ({ frame }: OldLook) => (frame.width / frame.height).toFixed(2)

/** Each format has its own look of a clip, also the present one. */
export const looksOfFormats = (file: SavedRecord): SavedRecord => {
  const canvas = canvasOf(file)
  const sides = [canvas.width, canvas.height]
  const [shorter, longer] = [Math.min(...sides), Math.max(...sides)]

  function oldLooks({ props }: TimelineClip): OldLook[] {
    const { home, made, part, looks, became } = (props?.narrowed ?? {}) as OldLooks
    if (looks && became)
      return looks.some((look) => ratioOf(look) === ratioOf(became)) ? looks : [...looks, became]
    if (!isRecord(home) || !made) return []
    if (made.props)
      return [{ frame: home, props: { ...made.props, ...part }, keyframes: made.keyframes ?? {} }]
    // Titles knew how far from the middle they stood, and not how high.
    const { width } = home
    const frame = { width, height: width > shorter ? shorter : longer }
    const posY = hundredths((numberOr(props?.posY) * frame.height) / canvas.height)
    const place = { ...made.lines, posX: numberOr(made.x) * width, posY, scale: made.scale }
    return [{ frame, props: place, keyframes: {} }]
  }
  return inEachClip((clip: TimelineClip): TimelineClip => {
    const shared = pick({ ...clip.props }, SHARED)
    const looks = oldLooks(clip).map(({ words, ...look }) => ({
      ...look,
      props: { ...shared, ...look.props },
      // Pictures had none.
      of: clip.type === 'text' ? words : undefined,
    }))
    return looks.length ? { ...clip, props: { ...clip.props, narrowed: { looks } } } : clip
  })(file)
}
