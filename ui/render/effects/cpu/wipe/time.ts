import { clamp } from '@/common/basics'
import { mixPixel } from '@/common/colour'
import type { ParamsOf } from '@/common/effects'
import { frameIndexAt } from '@/common/timeline'
import { copyPixels, luma } from '../../pixels'
import type { EffectFrame, Pixels } from '../../types'

type Moment = Pick<EffectFrame, 'earlierFrame' | 'time' | 'fps' | 'getLayerFrame'>

/** Pictures of the clip from before this one, the latest first, as far as it had any. */
function picturesBefore({ earlierFrame }: Moment, { width, height }: Pixels, count: number): Pixels[] {
  const pictures: Pixels[] = []
  for (let ago = 1; ago <= count; ago++) {
    const picture = earlierFrame?.(ago)
    if (picture?.width === width && picture.height === height) pictures.push(picture)
  }
  return pictures
}

/** Two codes as one; `share` is how much of the echo is there: a faint one darkens no more than it brightens. */
const OPERATORS: Record<string, (code: number, echo: number, share: number, all: number) => number> = {
  maximum: (code, echo, share) => Math.max(code, echo * share),
  minimum: (code, echo, share) => Math.min(code, 255 + (echo - 255) * share),
  screen: (code, echo, share) => code + (echo - (code * echo) / 255) * share,
  // What stands still must not grow brighter by being added to itself.
  add: (code, echo, share, all) => code + ((echo - code) * share) / all,
}

export function applyEcho(
  image: Pixels,
  { numEchoes, startIntensity, decay, operator }: ParamsOf<'echo'>,
  frame: Moment,
): Pixels {
  const echoes = picturesBefore(frame, image, Math.round(numEchoes))
  const weights = echoes.map((_, n) => (startIntensity / 100) * (decay / 100) ** n)
  const combine = OPERATORS[operator] ?? OPERATORS.add!
  const out = copyPixels(image)
  const { data } = out
  for (let i = 0; i < data.length; i += 4) {
    let all = data[i + 3]! / 255
    for (let n = 0; n < echoes.length; n++) {
      const echo = echoes[n]!.data
      const share = (weights[n]! * echo[i + 3]!) / 255
      if (share === 0) continue
      all += share
      // Where the picture has moved on, its echo is all there is.
      const alpha = data[i + 3]! / 255
      const bare = Math.max(0, share - alpha)
      for (let c = i; c < i + 3; c++)
        data[c] = (combine(data[c]!, echo[c]!, share, all) * alpha + echo[c]! * bare) / (alpha + bare)
      data[i + 3] = (alpha + bare) * 255
    }
  }
  return out
}

/** How far back the catalogue lets effects look. */
const FURTHEST = 10

/** Holds each picture until the next step of a slower frame rate. */
export function applyPosterizeTime(image: Pixels, { fps }: ParamsOf<'posterize-time'>, frame: Moment) {
  if (fps <= 0 || fps >= frame.fps) return image
  const rate = Math.max(fps, frame.fps / (FURTHEST + 1))
  // A film may have pictures between those of the project.
  const now = frameIndexAt(frame.time, frame.fps)
  // The small part keeps steps that fall on a frame from starting one too late.
  const step = Math.floor((now * rate) / frame.fps + 1e-6)
  const ago = now - Math.ceil((step * frame.fps) / rate - 1e-6)
  // Also for the first one: what it shows now may have moved on before its frame is over.
  return frame.earlierFrame?.(ago) ?? image
}

/** The mean of the last pictures, as if the shutter had stayed open for them. */
export function applyForceMotionBlur(
  image: Pixels,
  { frames }: ParamsOf<'force-motion-blur'>,
  frame: Moment,
): Pixels {
  const before = picturesBefore(frame, image, clamp(Math.round(frames), 1, FURTHEST + 1) - 1)
  if (!before.length) return image
  const pictures = [image, ...before].map((picture) => picture.data)
  const out = copyPixels(image)
  const { data } = out
  for (let i = 0; i < data.length; i += 4) {
    let [r, g, b, a] = [0, 0, 0, 0]
    for (const picture of pictures) {
      const alpha = picture[i + 3]!
      r += picture[i]! * alpha
      g += picture[i + 1]! * alpha
      b += picture[i + 2]! * alpha
      a += alpha
    }
    data[i] = r / a
    data[i + 1] = g / a
    data[i + 2] = b / a
    data[i + 3] = a / pictures.length
  }
  return out
}

/** Shows bright places of a map earlier than dark ones. */
export function applyTimeDisplacement(
  image: Pixels,
  { mapLayer, frames }: ParamsOf<'time-displacement'>,
  frame: Moment,
): Pixels {
  const map = mapLayer ? frame.getLayerFrame?.(mapLayer) : image
  const pictures = [image, ...picturesBefore(frame, image, Math.min(Math.round(frames), FURTHEST))]
  const furthest = pictures.length - 1
  if (!map || furthest === 0) return image
  const out = copyPixels(image)
  for (let i = 0; i < out.data.length; i += 4) {
    const light = (luma(map.data[i]!, map.data[i + 1]!, map.data[i + 2]!) * map.data[i + 3]!) / 65025
    const ago = light * furthest
    const later = pictures[Math.floor(ago)]!.data
    const earlier = pictures[Math.ceil(ago)]!.data
    mixPixel(out.data, i, later, i, earlier, i, ago % 1)
  }
  return out
}
