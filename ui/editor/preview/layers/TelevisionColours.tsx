import { TO_SCREEN } from '../frames/televisionColours'

const ID = 'television-colours'
const MATRIX = `${TO_SCREEN.map((row) => `${row.join(' ')} 0 0`).join(' ')} 0 0 0 1 0`

/** For a video whose colours the browser leaves as they are; who reads the video gets those. */
export const TELEVISION_COLOURS = `url(#${ID})`

export const TelevisionColours = () => (
  <svg className="absolute size-0" aria-hidden="true">
    <filter id={ID} x="0" y="0" width="1" height="1" colorInterpolationFilters="linearRGB">
      <feColorMatrix type="matrix" values={MATRIX} />
    </filter>
  </svg>
)
