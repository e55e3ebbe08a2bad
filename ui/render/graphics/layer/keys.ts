import { keptFor } from '@/common/basics'
import { type CompFrame, type FrameLayer, type FrameSource, hashString53 } from '@/common/graphics'
import { imageSourceKey, readyImage } from './images'

/** Longer descriptions cost more than drawing again. */
const LONGEST_FRAME = 200 * 1024

/** The same text for nested frames that look the same; none for one that is not worth to be kept. */
const frameKey = keptFor((frame: CompFrame): string | null => {
  const { motionSamples, ...still } = frame
  const samples = motionSamples?.map(frameKey)
  if (samples?.includes(null)) return null
  const layers = frame.layers.map(({ source, ...layer }) => [layer, sourceKey(source)])
  const text = JSON.stringify([{ ...still, layers }, samples])
  const isKept = text.length <= LONGEST_FRAME && !layers.some(([, source]) => source === null)
  return isKept ? hashString53(text) : null
})

function sourceKey(source: FrameSource): unknown {
  switch (source.kind) {
    case 'solid':
      // Until its picture is here, there is nothing to keep.
      if (source.image && !readyImage(source.image)) return null
      return source.image ? { ...source, image: imageSourceKey(source.image) } : source
    case 'shape':
      return source.key ? { kind: 'shape', key: source.key } : null
    case 'precomp': {
      const frame = frameKey(source.frame)
      return frame && { kind: 'precomp', frame }
    }
    default:
      return source
  }
}

/** Names a drawn layer by what it looks like, so that it is found again in the next frame. */
export function layerCacheKey({ source, masks, effects, styles }: FrameLayer, scale: number): string | null {
  const key = sourceKey(source)
  return key === null ? null : JSON.stringify({ source: key, masks, effects, styles, s: scale })
}
