import { type ReactElement, useMemo } from 'react'
import { clamp } from '@/common/basics'
import { effectParamsAt, getEffectDefinition } from '@/common/effects'
import type { ExportTimelinePayload, RenderPass } from '@/common/project'
import { type ActiveClip, exportedTimeline, visibleClipsAt } from '@/common/timeline'

/** Gives every painted pixel of a clip one colour, of shares from -1 to 1. */
const paint = (colour: readonly number[]) => (
  <feColorMatrix values={`${colour.map((share) => `0 0 0 0 ${(share + 1) / 2}`).join(' ')} 0 0 0 1 0`} />
)

const radians = (degrees: unknown) => (Number(degrees) * Math.PI) / 180 || 0
/** This far before the picture a clip is white, and as far behind it black. */
const DEPTH = 1000
const SHADOW = getEffectDefinition('dropShadow')!

/** What each pass shows in place of a clip. */
const LOOKS: Record<Exclude<RenderPass, 'ao'>, (clip: ActiveClip) => ReactElement> = {
  /** Where it looks, on each axis. */
  normal({ props }) {
    const [a, b] = [radians(props?.rotationX), radians(props?.rotationY)]
    return paint([Math.sin(b) * Math.cos(a), -Math.sin(a), -Math.cos(b) * Math.cos(a)])
  },
  depth({ props }) {
    const near = clamp((Number(props?.translateZ ?? props?.posZ) || 0) / DEPTH, -1, 1)
    return paint([near, near, near])
  },
  /** Without the clip; nothing where it has none. */
  shadow({ effectInstances, timelineClipTime }) {
    const shadow = effectInstances?.find((one) => one.effectId === SHADOW.id && one.enabled !== false)
    const { offsetX, offsetY, blur, opacity } = effectParamsAt(SHADOW, shadow ?? {}, timelineClipTime)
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
export function PassLook({ payload, time }: { payload: ExportTimelinePayload; time: number }) {
  const timeline = useMemo(() => exportedTimeline(payload), [payload])
  const { renderPass } = payload
  if (!renderPass) return null
  if (renderPass === 'ao') return <style>{rule('', 'brightness(0) blur(8px) opacity(0.5)')}</style>
  const clips = visibleClipsAt(timeline, time)
  return (
    <svg aria-hidden className="absolute size-0" colorInterpolationFilters="sRGB">
      <style>{clips.map(({ id }, i) => rule(`="${CSS.escape(id)}"`, `url(#pass-${i})`)).join('\n')}</style>
      {clips.map((clip, i) => (
        <filter key={clip.layerKey} id={`pass-${i}`} x="-50%" y="-50%" width="200%" height="200%">
          {LOOKS[renderPass](clip)}
        </filter>
      ))}
    </svg>
  )
}
