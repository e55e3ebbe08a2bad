import { around } from '@/common/easing'
import { correctionBetween } from '@/common/motion'
import type { SteadyCorrection } from '@/common/project'
import { filmScale } from '../../ownPicture'
import type { EffectFrame, Pixels } from '../../types'
import { radians, warp } from './warp'

interface Keys {
  posX?: { time: number; value: number }[]
  posY?: { value: number }[]
}

interface Stabilizer {
  borders: string
  /** How long the clip was when it was analysed. */
  _clipDuration: number
  /** Their times are shares of the clip's length. */
  _stabilizationCorrections: SteadyCorrection[] | null
  _stabilizationKeyframes: Keys | null
}

const fromKeys = ({ posX, posY }: Keys, duration: number): SteadyCorrection[] =>
  (posX ?? []).map(({ time, value }, i) => ({
    time: duration > 0 ? time / duration : 0,
    translateX: value,
    translateY: posY?.[i]?.value ?? 0,
    rotation: 0,
    scaleX: 1,
    scaleY: 1,
  }))

/** Moves every picture against the camera's shaking, as an analysis has found it. */
export function applyWarpStabilizer(
  image: Pixels,
  { borders, _clipDuration, _stabilizationCorrections, _stabilizationKeyframes }: Stabilizer,
  frame: Pick<EffectFrame, 'time' | 'scale' | 'finer' | 'clipDuration'>,
): Pixels {
  const { time, clipDuration } = frame
  const scale = filmScale(frame)
  const duration = _clipDuration || clipDuration || 1
  const corrections = _stabilizationCorrections?.length
    ? _stabilizationCorrections
    : fromKeys(_stabilizationKeyframes ?? {}, duration)
  if (!corrections.length) return image
  const { width, height } = image
  // The analysis looks at fewer pictures than the film shows.
  const now = correctionBetween(...around(corrections, time / duration)!)
  const { translateX, translateY, rotation, scaleX, scaleY } = now

  // The furthest shift decides for all pictures, or the zoom would shake instead.
  let furthest = 0
  for (const correction of corrections)
    furthest = Math.max(
      furthest,
      (Math.abs(correction.translateX) * scale) / width,
      (Math.abs(correction.translateY) * scale) / height,
    )
  const zoom = borders === 'stabilize-crop' ? 1 + 2 * furthest + 0.02 : 1

  const cos = Math.cos(radians(rotation))
  const sin = Math.sin(radians(rotation))
  const cx = (width - 1) / 2
  const cy = (height - 1) / 2
  return warp(
    image,
    (spot) => {
      const dx = spot.x - cx - translateX * scale
      const dy = spot.y - cy - translateY * scale
      spot.x = cx + (dx * cos + dy * sin) / (scaleX * zoom)
      spot.y = cy + (dy * cos - dx * sin) / (scaleY * zoom)
    },
    true,
  )
}
