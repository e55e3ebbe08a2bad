import type { ReactElement } from 'react'
import { clamp } from '@/common/basics'
import { effectParamsAt, getEffectDefinition } from '@/common/effects'
import { propsAt } from '@/common/keyframes'
import type { RenderPass, TimelineClip, TimelineTrack } from '@/common/project'

/** Gives every painted pixel of a clip one colour, of shares from -1 to 1. */
const paint = (colour: readonly number[]) => (
  <feColorMatrix values={`${colour.map((share) => `0 0 0 0 ${(share + 1) / 2}`).join(' ')} 0 0 0 1 0`} />
)

const radians = (degrees: unknown) => (Number(degrees) * Math.PI) / 180 || 0
/** This far before the picture a clip is white, and as far behind it black. */
const DEPTH = 1000
const SHADOW = getEffectDefinition('dropShadow')!

/** What each pass shows in place of a clip, at a time inside it. */
const LOOKS: Record<Exclude<RenderPass, 'ao'>, (clip: TimelineClip, time: number) => ReactElement> = {
  /** Where it looks, on each axis. */
  normal(clip, time) {
    const { rotationX, rotationY } = propsAt(clip, time) ?? {}
    const [a, b] = [radians(rotationX), radians(rotationY)]
    return paint([Math.sin(b) * Math.cos(a), -Math.sin(a), -Math.cos(b) * Math.cos(a)])
  },
  depth(clip, time) {
    const { translateZ, posZ } = propsAt(clip, time) ?? {}
    const near = clamp((Number(translateZ ?? posZ) || 0) / DEPTH, -1, 1)
    return paint([near, near, near])
  },
  /** Without the clip; nothing where it has none. */
  shadow({ effectInstances }, time) {
    const shadow = effectInstances?.find((one) => one.effectId === SHADOW.id && one.enabled !== false)
    const { offsetX, offsetY, blur, opacity } = effectParamsAt(SHADOW, shadow ?? {}, time)
    return (
      <>
        <feOffset in="SourceAlpha" dx={Number(offsetX)} dy={Number(offsetY)} />
        <feGaussianBlur stdDeviation={Number(blur) / 2} />
        <feColorMatrix values={`${'0 '.repeat(18)}${shadow ? Number(opacity) / 100 : 0} 0`} />
      </>
    )
  },
}

const rule = (which: string, filter: string) =>
  `[data-clip-id${which}]:not([data-clip-id] *) { filter: ${filter} !important; mix-blend-mode: normal !important; }`

/** What a pass shows of a film at a moment. */
export function PassLook(props: { pass: RenderPass; tracks: readonly TimelineTrack[]; time: number }) {
  const { pass, tracks, time } = props
  if (pass === 'ao') return <style>{rule('', 'brightness(0) blur(8px) opacity(0.5)')}</style>
  const clips = tracks.flatMap(({ clips }) => clips)
  return (
    <svg aria-hidden className="absolute size-0" colorInterpolationFilters="sRGB">
      <style>{clips.map(({ id }, i) => rule(`="${CSS.escape(id)}"`, `url(#pass-${i})`)).join('\n')}</style>
      {clips.map((clip, i) => (
        <filter key={clip.id} id={`pass-${i}`} x="-50%" y="-50%" width="200%" height="200%">
          {LOOKS[pass](clip, time - clip.start)}
        </filter>
      ))}
    </svg>
  )
}
