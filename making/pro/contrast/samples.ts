import { canvasOf, clipEnd, type EditorState, mediumOf, type TimelineClip } from '@/common/project'
import { clipFile, pictureAt } from '@/common/timeline'
import { type Shown, shownBy } from './behind'
import { luminance } from './colours'
import { type PixelReader, pixelLuminance } from './pixels'
import { textBox } from './textBox'

export interface LuminanceSample {
  /** 0 to 1. */
  lum: number
  /** Seconds of the text's time that it stands for. */
  weight: number
}

/** Frames that were read for other texts already; null for those that can't be. */
export type FrameCache = Map<string, Uint8Array | null>

const COLUMNS = 24
const ROWS = 8
const SHORTEST_S = 0.001

/** Grain, light and the like hide nothing of what lies below. */
const isPicture = ({ type, disabled, blendMode }: TimelineClip) =>
  !disabled &&
  (blendMode ?? 'normal') === 'normal' &&
  (type === 'video' || type === 'image' || type === 'solid')

/** The stretches of a text's time in which the same clips lie behind it. */
function stretches(text: TimelineClip, clips: readonly TimelineClip[]) {
  const end = clipEnd(text)
  const cuts = clips
    .flatMap((clip) => [clip.start, clipEnd(clip)])
    .filter((time) => time > text.start && time < end)
  const times = [...new Set([text.start, ...cuts, end])].sort((a, b) => a - b)
  return times
    .slice(1)
    .map((to, index) => ({ from: times[index]!, to }))
    .filter(({ from, to }) => to - from > SHORTEST_S)
}

/** How bright it is behind a text, over its whole box and its whole time. */
export async function samplesBehind(
  text: TimelineClip,
  state: Pick<EditorState, 'tracks' | 'media' | 'canvasSettings'>,
  readPixels: PixelReader,
  frames: FrameCache,
): Promise<LuminanceSample[]> {
  const canvas = canvasOf(state)
  const pictures = state.tracks
    .filter(({ type, hidden }) => type === 'video' && !hidden)
    .flatMap(({ clips }) => clips.filter(isPicture))

  async function frameOf(clip: TimelineClip, at: number) {
    const medium = mediumOf(clip, state.media)
    const isPhoto = clip.type === 'image' && !clip.isFreezeFrame
    const time = isPhoto ? 0 : pictureAt(clip, at - clip.start, medium)
    const file = clipFile(clip, medium) || clip.id
    const key = `${file} ${time.toFixed(1)}`
    if (!frames.has(key)) frames.set(key, await readPixels(clip, medium, time))
    return frames.get(key)!
  }

  const samples: LuminanceSample[] = []
  for (const { from, to } of stretches(text, pictures)) {
    const at = (from + to) / 2
    const box = textBox(text, state, at)
    const weight = (to - from) / (COLUMNS * ROWS)
    const there = pictures
      .filter((clip) => clip.start <= at && at < clipEnd(clip))
      .map((clip) => ({ clip, shown: shownBy(clip, mediumOf(clip, state.media), canvas, at) }))
    for (let cell = 0; cell < COLUMNS * ROWS; cell++) {
      const x = ((box.x + (((cell % COLUMNS) + 0.5) / COLUMNS) * box.w) / canvas.width) * 100
      const y = ((box.y + ((Math.floor(cell / COLUMNS) + 0.5) / ROWS) * box.h) / canvas.height) * 100
      // Beside the frame nobody reads anything.
      if (x < 0 || x > 100 || y < 0 || y > 100) continue
      let clip: TimelineClip | undefined
      let place: Shown | null = null
      for (const layer of there) {
        place = layer.shown(x, y)
        clip = layer.clip
        if (place) break
      }
      if (!clip || !place)
        samples.push({ lum: luminance(state.canvasSettings?.backgroundColor || '#000'), weight })
      else if ('colour' in place) samples.push({ lum: luminance(place.colour), weight })
      else {
        const pixels = await frameOf(clip, at)
        if (pixels) samples.push({ lum: pixelLuminance(pixels, place.u, place.v), weight })
      }
    }
  }
  return samples
}
