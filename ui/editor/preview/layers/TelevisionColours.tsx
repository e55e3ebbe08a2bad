import { TO_SCREEN } from '../frames/televisionColours'

const ID = 'television-colours'
const MATRIX = `${TO_SCREEN.map((row) => `${row.join(' ')} 0 0`).join(' ')} 0 0 0 1 0`

/** Shows a canvas as a player shows such a video; who reads the canvas gets the video's own colours. */
export const TELEVISION_COLOURS = `url(#${ID})`

export const TelevisionColours = () => (
  <svg className="absolute size-0" aria-hidden="true">
    <filter id={ID} x="0" y="0" width="1" height="1" colorInterpolationFilters="linearRGB">
      <feColorMatrix type="matrix" values={MATRIX} />
    </filter>
  </svg>
)
