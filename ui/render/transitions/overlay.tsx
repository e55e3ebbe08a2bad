/*
 * Renders what a running transition adds to a clip's layer: an SVG filter definition and divs of
 * light above it. The clip goes to transitionFilterSpec and to lightOverlayLayers, and either may
 * yield nothing. The spec's kind picks the primitives inside the filter. The filter shows no
 * effect until a style names its id by url(#id), as transitionStyle does with an id made from the
 * same clip.
 */
import { seededRandom } from '@/common/random'
import { Layered, Moved, Torn } from '../filters'
import { type TransitionFilterSpec, transitionFilterSpec } from './filters'
import { lightOverlayLayers } from './light'
import type { TransitionClip } from './phase'

/**
 * Each matrix lets one colour through and keeps alpha. As no two parts share a colour, screen
 * blending adds them up to the whole picture where nothing is shifted.
 */
const RED = '1 0 0 0 0  0 0 0 0 0  0 0 0 0 0  0 0 0 1 0'
const GREEN = '0 0 0 0 0  0 1 0 0 0  0 0 0 0 0  0 0 0 1 0'
const BLUE = '0 0 0 0 0  0 0 0 0 0  0 0 1 0 0  0 0 0 1 0'

type Spec<Kind> = Extract<TransitionFilterSpec, { kind: Kind }>

const Channels = ({ dx, dy }: Spec<'rgb'>) => (
  <>
    <feColorMatrix in="SourceGraphic" type="matrix" values={RED} result="r" />
    <feColorMatrix in="SourceGraphic" type="matrix" values={GREEN} result="g" />
    <feColorMatrix in="SourceGraphic" type="matrix" values={BLUE} result="b" />
    <Moved from="r" by={[-dx, -dy]} />
    <Moved from="b" by={[dx, dy]} />
    <feBlend in="r-moved" in2="g" mode="screen" result="rg" />
    <feBlend in="b-moved" in2="rg" mode="screen" />
  </>
)

function Bands({ reach, seed, pixel, width, height }: Spec<'bands'>) {
  // One seed has to give the same bands on each render, so the order of the calls matters: the
  // count first, then y, height and dx band by band.
  const random = seededRandom(seed + 1)
  // Random values from 0 up to 1 give 8 to 15 bands of 2 to 21 pixel units; a reach of 40 moves
  // them by at most 20 either way.
  const bands = Array.from({ length: 8 + Math.floor(8 * random()) }, () => ({
    y: Math.floor(random() * height),
    height: pixel * (2 + Math.floor(20 * random())),
    dx: (random() - 0.5) * reach,
  }))
  // The shares come out as 0.8 * 0.8 = 0.64 torn, 0.8 * 0.2 = 0.16 right and 0.2 left, together 1.
  return (
    <>
      <Torn rows={bands} width={width} result="torn" />
      <feOffset in="SourceGraphic" dx={0.3 * reach} dy={0} result="right" />
      <feOffset in="SourceGraphic" dx={-0.3 * reach} dy={0} result="left" />
      {/* Shares of one picture: more of it would make it brighter. */}
      <feComposite in="torn" in2="right" operator="arithmetic" k2={0.8} k3={0.2} result="ghost" />
      <feComposite in="ghost" in2="left" operator="arithmetic" k2={0.8} k3={0.2} result="ghosts" />
      {/* Beside a moved picture there is none of it. */}
      <Layered parts={['SourceGraphic', 'ghosts']} />
    </>
  )
}

/** One dot of every square grows until it fills it. */
function Blocks({ size }: Spec<'blocks'>) {
  // Dilating by this radius covers 2 * middle + 1 pixels: 9 for a size of 9, and 9 for a size of 8
  // too, where neighbours overlap by one and leave no gap.
  const middle = Math.floor(size / 2)
  return (
    <>
      <feFlood x={middle} y={middle} width={1} height={1} result="dot" />
      <feComposite in="dot" x={0} y={0} width={size} height={size} result="square" />
      <feTile in="square" result="dots" />
      <feComposite in="SourceGraphic" in2="dots" operator="in" result="samples" />
      <feMorphology in="samples" operator="dilate" radius={middle} result="blocks" />
      {/* At the edges lie squares without a dot. */}
      <Layered parts={['SourceGraphic', 'blocks']} />
    </>
  )
}

export function TransitionFilterDefs({ spec }: { spec?: TransitionFilterSpec | null }) {
  if (!spec) return null
  // Without sRGB the filter would calculate in linear light, the default of SVG, and the blends
  // would come out in other tones.
  return (
    <svg aria-hidden="true" width="0" height="0" className="absolute" data-transition-filter={spec.kind}>
      <filter id={spec.id} x="-10%" y="-10%" width="120%" height="120%" colorInterpolationFilters="sRGB">
        {spec.kind === 'blur' && <feGaussianBlur stdDeviation={spec.stdDeviation.join(' ')} />}
        {spec.kind === 'rgb' && <Channels {...spec} />}
        {spec.kind === 'bands' && <Bands {...spec} />}
        {spec.kind === 'blocks' && <Blocks {...spec} />}
      </filter>
    </svg>
  )
}

/** Light and filters that a running transition adds to its clip's layer. */
export function TransitionOverlay({ clip, fps }: { clip: TransitionClip; fps?: number }) {
  const filter = transitionFilterSpec(clip)
  const layers = lightOverlayLayers(clip, fps)
  if (!filter && !layers?.length) return null
  return (
    <>
      <TransitionFilterDefs spec={filter} />
      {layers?.map(({ key, style }) => (
        <div
          key={key}
          data-transition-layer={key}
          className="pointer-events-none absolute inset-0"
          style={style}
        />
      ))}
    </>
  )
}
