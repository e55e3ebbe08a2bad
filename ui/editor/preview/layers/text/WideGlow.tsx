import { FarFilter } from './FarFilter'
import type { wideGlow } from './shadows'

const STEPS = 32

type Glow = NonNullable<ReturnType<typeof wideGlow>>

/**
 * Makes light of a text as a whole. The page blurs text shadows letter by letter, and where many faint ones lie on each
 * other their roundings add up to rings of other colours.
 */
export function WideGlowDefs({ id, blur, colour, strength, layers }: Glow & { id: string }) {
  const strengths = Array.from({ length: STEPS + 1 }, (_, i) => 1 - (1 - (strength * i) / STEPS) ** layers)
  const rgb = colour.startsWith('rgb(') && colour.match(/[\d.]+/g)
  return (
    <FarFilter id={id}>
      <feGaussianBlur stdDeviation={blur / 2} />
      {/* Where it is faint, its colour was rounded. A flood would cost as much as the whole frame. */}
      {rgb && (
        <feColorMatrix
          values={[...rgb.map((part) => `0 0 0 0 ${Number(part) / 255}`), '0 0 0 1 0'].join(' ')}
        />
      )}
      <feComponentTransfer>
        <feFuncA type="table" tableValues={strengths.join(' ')} />
      </feComponentTransfer>
    </FarFilter>
  )
}
