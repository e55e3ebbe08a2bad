import { thousandths } from '@/common/basics'
import {
  clipEnd,
  type EditorState,
  inTimeOrder,
  isMainTrack,
  showsMedium,
  type TimelineClip,
} from '@/common/project'

const PICTURE_FRAMES = 14
const CAPTION_FRAMES = 6

interface PictureSample {
  t: number
  clip: string
}

/** Which moments of a film tell whether it is framed and written as it should be. */
export function framesToCheck(state: Pick<EditorState, 'tracks'>): {
  pictures: PictureSample[]
  captions: { t: number }[]
  subtitleClips: TimelineClip[]
} {
  const films = state.tracks.filter(({ type }) => type === 'video')
  const main =
    state.tracks.find(isMainTrack) ??
    films.find(({ name }) => /^main/i.test(name)) ??
    films.find(({ name }) => !/insert|split/i.test(name))
  const clips = inTimeOrder(main?.clips.filter(({ disabled, duration }) => !disabled && duration > 0) ?? [])
  const over = films
    .filter((track) => track !== main && !track.hidden)
    .flatMap((track) => track.clips)
    .filter((clip) => !clip.disabled && showsMedium(clip))
  const isCovered = ({ t }: PictureSample) => over.some((clip) => clip.start - 1e-6 <= t && t < clipEnd(clip))

  const early = clips.map(({ id, start, duration }) => ({
    t: thousandths(start + Math.min(0.08, duration / 3)),
    clip: id,
  }))
  const middle = clips
    .filter(({ duration }) => duration > 0.6)
    .map(({ id, start, duration }) => ({ t: thousandths(start + duration / 2), clip: id }))
  const [first, ...others] = early
  const rest = [...others, ...middle].filter((sample) => !isCovered(sample))
  // People see the very first picture, whatever lies over it.
  const pictures = first ? [{ ...first, t: Math.min(0.05, first.t) }, ...rest] : []

  const subtitleClips = inTimeOrder(
    state.tracks
      .filter(({ type, name }) => type === 'text' && /untertitel/i.test(name))
      .flatMap(({ clips }) => clips.filter((clip) => !clip.disabled && clip.duration > 0.12)),
  )
  const step = Math.max(1, Math.floor(subtitleClips.length / CAPTION_FRAMES))
  const captions = subtitleClips
    .filter((_, index) => index % step === Math.floor(step / 2))
    .slice(0, CAPTION_FRAMES)
    .map(({ start, duration, props }) => {
      // By then all its words have come in.
      const moving = Number((props?.wordAnim as { durationS?: number } | undefined)?.durationS) || 0
      return { t: thousandths(start + Math.min(duration - 0.03, Math.max(moving + 0.05, 0.6 * duration))) }
    })
  return { pictures: pictures.slice(0, PICTURE_FRAMES), captions, subtitleClips }
}

export function captionNow(clips: readonly TimelineClip[], canvasHeight: number) {
  const props = clips[0]?.props
  if (!props?.outlineColor || !(Number(props.outlineWidth) > 0)) return null
  const { anchorY, marginY = 0 } = (props.responsive ?? {}) as { anchorY?: string; marginY?: number }
  const share = marginY / 100
  return {
    row_y_frac: anchorY === 'top' ? share : anchorY === 'bottom' ? 1 - share : 0.5,
    font_px: props.fontSize,
    outline_px: props.outlineWidth,
    outline_hex: props.outlineColor,
    ...(props.fillGradientEnabled === true && {
      fill_top_hex: props.fillGradientTop,
      fill_bottom_hex: props.fillGradientBottom,
    }),
    canvas_h: canvasHeight,
  }
}
