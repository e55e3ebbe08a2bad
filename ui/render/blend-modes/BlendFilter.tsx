import type { BlendFilterName } from './modes'

const LUMA = '0.299 0.587 0.114 0'
const DARK = '0 0 0 0'
const KEEP = '0 0 0 1 0'
const rows = (row: string) => `${row} ${row} ${row} ${KEEP}`

const MATRICES: Partial<Record<BlendFilterName, string>> = {
  negative: `-1 0 0 0 1  0 -1 0 0 1  0 0 -1 0 1  ${KEEP}`,
  /** The least light there is: whatever is not wholly white turns black under it. */
  faintest: rows(`${DARK} 0.004`),
  white: rows(`${DARK} 1`),
  black: rows(`${DARK} 0`),
  luma: rows(`${LUMA} 0`),
  negativeLuma: rows('-0.299 -0.587 -0.114 0 1'),
}

/** Brightness times and plus these. */
const SLOPES: Partial<Record<BlendFilterName, [number, number]>> = {
  doubled: [2, 0],
  doubledUpper: [2, -1],
  doubledLower: [-2, 1],
}

/** Shares of the noise below each sixteenth of its range; they make it even. */
const EVENLY = '0 0 0 0 .004 .038 .127 .276 .495 .729 .871 .958 .995 1 1 1 1'

/** Shows each dot wholly or not at all, the more of them the more opaque the clip is. */
const Dissolved = ({ seed }: { seed: number }) => (
  <>
    <feTurbulence type="fractalNoise" baseFrequency="0.87 0.83" numOctaves={1} seed={seed} result="noise" />
    <feColorMatrix
      in="noise"
      type="matrix"
      values={`${DARK} 0 ${DARK} 0 ${DARK} 0 1 0 0 0 0`}
      result="uneven"
    />
    <feComponentTransfer in="uneven" result="even">
      <feFuncA type="table" tableValues={EVENLY} />
    </feComponentTransfer>
    <feComposite in="SourceAlpha" in2="even" operator="arithmetic" k2={255} k3={-254} result="dots" />
    <feComponentTransfer in="SourceGraphic" result="whole">
      <feFuncA type="linear" slope={255} />
    </feComponentTransfer>
    <feComposite in="whole" in2="dots" operator="in" />
  </>
)

interface BlendFilterProps {
  id: string
  name: BlendFilterName
  /** Of the film, for what changes from one to the next. */
  frame: number
}

export function BlendFilter({ id, name, frame }: BlendFilterProps) {
  const matrix = MATRICES[name]
  const [slope, intercept] = SLOPES[name] ?? []
  return (
    <svg aria-hidden="true" width="0" height="0" className="absolute">
      <filter id={id} x="0" y="0" width="1" height="1" colorInterpolationFilters="sRGB">
        {matrix && <feColorMatrix type="matrix" values={matrix} />}
        {slope !== undefined && (
          <feComponentTransfer>
            <feFuncR type="linear" slope={slope} intercept={intercept} />
            <feFuncG type="linear" slope={slope} intercept={intercept} />
            <feFuncB type="linear" slope={slope} intercept={intercept} />
          </feComponentTransfer>
        )}
        {name === 'dissolve' && <Dissolved seed={1} />}
        {name === 'dancing' && <Dissolved seed={1 + (frame % 1000)} />}
      </filter>
    </svg>
  )
}
