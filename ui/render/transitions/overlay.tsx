import { type TransitionFilterSpec, transitionFilterSpec } from './filters'
import { lightOverlayLayers } from './light'
import type { TransitionClip } from './phase'

const RED = '1 0 0 0 0  0 0 0 0 0  0 0 0 0 0  0 0 0 1 0'
const GREEN = '0 0 0 0 0  0 1 0 0 0  0 0 0 0 0  0 0 0 1 0'
const BLUE = '0 0 0 0 0  0 0 0 0 0  0 0 1 0 0  0 0 0 1 0'

export function TransitionFilterDefs({ spec }: { spec?: TransitionFilterSpec | null }) {
  if (!spec) return null
  return (
    <svg aria-hidden="true" width="0" height="0" className="absolute" data-transition-filter={spec.kind}>
      <filter id={spec.id} x="-10%" y="-10%" width="120%" height="120%" colorInterpolationFilters="sRGB">
        {spec.kind === 'blur' ? (
          <feGaussianBlur in="SourceGraphic" stdDeviation={spec.stdDeviation.join(' ')} />
        ) : (
          <>
            <feColorMatrix in="SourceGraphic" type="matrix" values={RED} result="r" />
            <feColorMatrix in="SourceGraphic" type="matrix" values={GREEN} result="g" />
            <feColorMatrix in="SourceGraphic" type="matrix" values={BLUE} result="b" />
            <feOffset in="r" dx={-spec.dx} dy={-spec.dy} result="r" />
            <feOffset in="b" dx={spec.dx} dy={spec.dy} result="b" />
            <feBlend in="r" in2="g" mode="screen" result="rg" />
            <feBlend in="b" in2="rg" mode="screen" />
          </>
        )}
      </filter>
    </svg>
  )
}

/** Light and filters that a running transition adds to its clip's layer. */
export function TransitionOverlay({ clip }: { clip: TransitionClip }) {
  const filter = transitionFilterSpec(clip)
  const layers = lightOverlayLayers(clip)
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
