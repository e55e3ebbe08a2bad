import type { BlendFilterName } from './modes'

const LUMA = '0.299 0.587 0.114 0'
const DARK = '0 0 0 0'
const KEEP = '0 0 0 1 0'
const rows = (row: string) => `${row} ${row} ${row} ${KEEP}`

/** Brightness times and plus these; `share` of what covers the ground is left. */
const each = (slope: number, plus: number, share = 1) =>
  `${slope} 0 0 0 ${plus}  0 ${slope} 0 0 ${plus}  0 0 ${slope} 0 ${plus}  0 0 0 ${share} 0`

const MATRICES: Partial<Record<BlendFilterName, string>> = {
  doubled: each(2, 0),
  doubledUpper: each(2, -1),
  halfNegative: each(-1, 1, 0.5),
  halfUpper: each(2, -1, 0.5),
  halfLower: each(-2, 1, 0.5),
  white: rows(`${DARK} 1`),
  black: rows(`${DARK} 0`),
  luma: rows(`${LUMA} 0`),
  negativeLuma: rows('-0.299 -0.587 -0.114 0 1'),
}

/** A brightness that covers all, from how much the clip covers. */
const ofCoverage = (slope: number, plus: number) => `${`0 0 0 ${slope} ${plus}  `.repeat(3)}0 0 0 0 1`

/** Turns the more of the ground black, the more the clip covers; where it covers all, whatever adds up to less than white. */
const HardDark = () => (
  <>
    <feColorMatrix in="SourceAlpha" type="matrix" values={ofCoverage(1, 0)} result="covered" />
    <feComposite in="SourceGraphic" in2="covered" operator="arithmetic" k1={-1} k2={2} />
    <feColorMatrix type="matrix" values={each(1, 0.003)} />
  </>
)

/** Likewise white; where it covers all, whatever is not black. */
const HardLight = () => (
  <>
    <feColorMatrix type="matrix" values={each(-1, 1)} result="negative" />
    <feColorMatrix in="SourceAlpha" type="matrix" values={ofCoverage(-2, 2)} result="free" />
    <feComposite in="negative" in2="free" operator="arithmetic" k1={1} />
    <feColorMatrix type="matrix" values={each(-2, 1)} />
  </>
)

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
  return (
    <svg aria-hidden="true" width="0" height="0" className="absolute">
      <filter id={id} x="0" y="0" width="1" height="1" colorInterpolationFilters="sRGB">
        {matrix && <feColorMatrix type="matrix" values={matrix} />}
        {name === 'hardDark' && <HardDark />}
        {name === 'hardLight' && <HardLight />}
        {name === 'dissolve' && <Dissolved seed={1} />}
        {name === 'dancing' && <Dissolved seed={1 + (frame % 1000)} />}
      </filter>
    </svg>
  )
}
