import { type ReactElement, useMemo } from 'react'
import { clamp } from '@/common/basics'
import { effectParamsAt, getEffectDefinition } from '@/common/effects'
import type { ClipProps, ExportTimelinePayload, RenderPass } from '@/common/project'
import { type ActiveClip, exportedTimeline, visibleClipsAt } from '@/common/timeline'

/** Gives every painted pixel of a clip one colour, of shares from -1 to 1. */
const paint = (colour: readonly number[]) => (
  <feColorMatrix values={`${colour.map((share) => `0 0 0 0 ${(share + 1) / 2}`).join(' ')} 0 0 0 1 0`} />
)

/** The compositions around a clip, and then itself. */
type Chain = readonly ActiveClip[]

const total = (chain: Chain, read: (props: ClipProps) => unknown) =>
  chain.reduce((sum, { props = {} }) => sum + (Number(read(props)) || 0), 0)

/** This far before the picture a clip is white, and as far behind it black. */
const DEPTH = 1000
const SHADOW = getEffectDefinition('dropShadow')!
const shadowOf = ({ effectInstances }: ActiveClip) =>
  effectInstances?.find(({ effectId, enabled }) => effectId === SHADOW.id && enabled !== false)

/** What each pass shows in place of a clip. */
const LOOKS: Record<Exclude<RenderPass, 'ao'>, (chain: Chain) => ReactElement> = {
  /** Where it looks, on each axis. */
  normal(chain) {
    const a = total(chain, ({ rotationX }) => Number(rotationX) * (Math.PI / 180))
    const b = total(chain, ({ rotationY }) => Number(rotationY) * (Math.PI / 180))
    return paint([Math.sin(b) * Math.cos(a), -Math.sin(a), -Math.cos(b) * Math.cos(a)])
  },
  depth(chain) {
    const near = clamp(total(chain, ({ translateZ, posZ }) => translateZ ?? posZ) / DEPTH, -1, 1)
    return paint([near, near, near])
  },
  /** Without the clip; nothing where it has none. */
  shadow(chain) {
    const clip = chain.findLast(shadowOf) ?? chain[0]!
    const shadow = shadowOf(clip)
    const { offsetX, offsetY, blur, opacity } = effectParamsAt(SHADOW, shadow ?? {}, clip.timelineClipTime)
    return (
      <>
        <feOffset in="SourceAlpha" dx={Number(offsetX)} dy={Number(offsetY)} />
        <feGaussianBlur stdDeviation={Number(blur) / 2} />
        <feColorMatrix values={`${'0 '.repeat(18)}${shadow ? Number(opacity) / 100 : 0} 0`} />
      </>
    )
  },
}

const chainsOf = (clips: readonly ActiveClip[], around: Chain = []): Chain[] =>
  clips.flatMap(
    (clip) =>
      clip.nested?.flatMap((picture) => chainsOf(picture.clips, [...around, clip])) ?? [[...around, clip]],
  )

const elementOf = ({ id }: ActiveClip) => `[data-clip-id="${CSS.escape(id)}"]`
const rule = (filter: string, way: readonly string[] = ['[data-clip-id]']) =>
  `${way.join(' ')}:not(${way.at(-1)} *) { filter: ${filter} !important; mix-blend-mode: normal !important; }`

/** What a pass shows of a film at a moment. */
export function PassLook({ payload, time }: { payload: ExportTimelinePayload; time: number }) {
  const timeline = useMemo(() => exportedTimeline(payload), [payload])
  const { renderPass } = payload
  if (!renderPass) return null
  if (renderPass === 'ao') return <style>{rule('brightness(0) blur(8px) opacity(0.5)')}</style>
  const chains = chainsOf(visibleClipsAt(timeline, time))
  return (
    <svg aria-hidden className="absolute size-0" colorInterpolationFilters="sRGB">
      <style>{chains.map((chain, i) => rule(`url(#pass-${i})`, chain.map(elementOf))).join('\n')}</style>
      {chains.map((chain, i) => (
        <filter key={i} id={`pass-${i}`} x="-50%" y="-50%" width="200%" height="200%">
          {LOOKS[renderPass](chain)}
        </filter>
      ))}
    </svg>
  )
}
