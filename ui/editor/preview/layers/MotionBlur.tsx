import { type ActiveClip, motionBlurAt } from '@/common/timeline'
import type { Scene } from './scene'

export const motionBlurFilterId = ({ layerKey }: ActiveClip) => `mb-${layerKey.replace(/[^\w-]/g, '')}`

/** What blurs a clip along its own movement; it lies on the frame, so that the clip's turn doesn't matter. */
export function MotionBlurFilterDefs({ clip, scene }: { clip: ActiveClip; scene: Scene }) {
  const deviation = motionBlurAt(clip, scene)
  if (!deviation) return null
  return (
    <svg aria-hidden="true" width="0" height="0" className="absolute">
      <filter
        id={motionBlurFilterId(clip)}
        x="-25%"
        y="-25%"
        width="150%"
        height="150%"
        colorInterpolationFilters="sRGB"
      >
        <feGaussianBlur stdDeviation={deviation.map((length) => length.toFixed(2)).join(' ')} />
      </filter>
    </svg>
  )
}
