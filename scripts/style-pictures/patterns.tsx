/*
 * Gives a drawn scene its look, by SVG filters that change it and by layers painted over it.
 * `StyleScene` picks an entry by name, calls its filter, draws the scene and then calls the
 * overlay. The filter must carry the id `scene`, since the group around the scene refers to that.
 * All three steps take numbers from the same `random`, so one draw more or less in a filter also
 * changes the scene and the overlay. The helpers use fixed id names, so a drawing can hold each of
 * them once.
 */
import type { ReactNode, SVGProps } from 'react'
import { type Drawing, HEIGHT, points, times, WIDTH } from './types'

/**
 * Every part may be missing; an empty entry such as `flat` shows the bare scene.
 */
interface Pattern {
  /** What happens to the scene; named "scene". */
  filter?(drawing: Drawing): ReactNode
  /** The filter moves the picture about, so the scene reaches beyond its edges. */
  bleeds?: true
  /** What lies above it. */
  overlay?(drawing: Drawing): ReactNode
}

const Whole = ({ fill, ...more }: { fill: string; opacity?: number; style?: object; filter?: string }) => (
  <rect width={WIDTH} height={HEIGHT} fill={fill} {...more} />
)

/**
 * Clear up to 55 % of the radius, and at full strength in the corners, which lie just beyond it.
 * At the middle of an edge the default 0.65 comes to about 0.24.
 */
const vignette = ({ id }: Drawing, opacity = 0.65) => (
  <>
    <radialGradient id={id('vignette')} r="0.7">
      <stop offset="0.550" stopColor="#000" stopOpacity="0" />
      <stop offset="1" stopColor="#000" stopOpacity={opacity} />
    </radialGradient>
    <Whole fill={`url(#${id('vignette')})`} />
  </>
)

/**
 * A whole number from 0 to 99. Taking it moves the drawing's sequence on by one.
 */
const seed = ({ random }: Drawing) => Math.floor(random() * 100)

/**
 * The turbulence replaces what the rectangle was filled with. Its colours are turned to grey, and
 * its uneven alpha is set to 1 so that the blend works evenly everywhere.
 */
const noise = (drawing: Drawing, baseFrequency: number, opacity: number) => (
  <>
    <filter id={drawing.id('noise')} x="0" y="0" width="1" height="1">
      <feTurbulence type="fractalNoise" numOctaves="2" baseFrequency={baseFrequency} seed={seed(drawing)} />
      <feColorMatrix type="saturate" values="0" />
      <feComponentTransfer>
        <feFuncA type="linear" slope="0" intercept="1" />
      </feComponentTransfer>
    </filter>
    <g style={{ mixBlendMode: 'overlay' }} opacity={opacity}>
      <Whole fill="#888" filter={`url(#${drawing.id('noise')})`} />
    </g>
  </>
)

/**
 * `by` is a share of the filtered group's own size: 0.1 adds a tenth on each side, for pixels that
 * move or blur outwards. Filters would calculate in linear light by default; sRGB keeps the
 * colours as the scene has them.
 */
const Region = ({ id, by, children }: { id: string; by: number; children: ReactNode }) => (
  <filter id={id} x={-by} y={-by} width={1 + 2 * by} height={1 + 2 * by} colorInterpolationFilters="sRGB">
    {children}
  </filter>
)

/** Moves the picture about by a noise. */
const shaken = (drawing: Drawing, noise: SVGProps<SVGFETurbulenceElement>, by: number, down: 'G' | 'A') => (
  <>
    <feTurbulence seed={seed(drawing)} result="noise" {...noise} />
    <feDisplacementMap
      in="SourceGraphic"
      in2="noise"
      scale={by}
      xChannelSelector="R"
      yChannelSelector={down}
      result="shaken"
    />
  </>
)

/**
 * Returns a filter for a style. A pixel moves by at most half of `scale`, so 12 means up to 6
 * units; a higher frequency makes the waves smaller.
 */
const wobble = (baseFrequency: number, scale: number) => (drawing: Drawing) => (
  <Region id={drawing.id('scene')} by={0.1}>
    {shaken(drawing, { type: 'fractalNoise', numOctaves: 2, baseFrequency }, scale, 'G')}
  </Region>
)

/**
 * One copy keeps only red, the other only green and blue, and they move apart by twice `by`.
 * Screening puts them together again without changing a channel, so new colours appear only along
 * edges.
 */
const colorSplit = (by: number, from = 'SourceGraphic') => (
  <>
    <feColorMatrix in={from} values="1 0 0 0 0 0 0 0 0 0 0 0 0 0 0 0 0 0 1 0" />
    <feOffset dx={-by} result="red" />
    <feColorMatrix in={from} values="0 0 0 0 0 0 1 0 0 0 0 0 1 0 0 0 0 0 1 0" />
    <feOffset dx={by} result="rest" />
    <feBlend in="red" in2="rest" mode="screen" />
  </>
)

/**
 * `size` is the side of a square tile in units of the picture, `turn` an angle in degrees.
 */
interface TileProps {
  drawing: Drawing
  size: number
  turn?: number
  children: ReactNode
  opacity?: number
  blend?: 'multiply'
}

/**
 * What reaches beyond the tile is cut off. The turn applies to the whole raster and not to the
 * single tile.
 */
const Tiled = ({ drawing: { id }, size, turn = 0, children, opacity, blend }: TileProps) => (
  <>
    <pattern
      id={id('tile')}
      width={size}
      height={size}
      patternUnits="userSpaceOnUse"
      patternTransform={`rotate(${turn})`}
    >
      {children}
    </pattern>
    <Whole fill={`url(#${id('tile')})`} opacity={opacity} style={blend && { mixBlendMode: blend }} />
  </>
)

/**
 * Two sides are enough, as the neighbouring tiles bring the others. Half of each line lies outside
 * its tile, so 0.35 units of it show.
 */
const grid = (size: number, color: string, strength: number) => (
  <path d={`M0 0H${size}M0 0V${size}`} stroke={color} strokeWidth="0.700" opacity={strength} />
)

/**
 * Begins invisible at `top` and reaches `opacity` at the lower edge.
 */
const fade = ({ id, accent }: Drawing, top: number, opacity: number) => (
  <>
    <linearGradient id={id('fade')} x1="0" y1="0" x2="0" y2="1">
      <stop offset="0" stopColor={accent} stopOpacity="0" />
      <stop offset="1" stopColor={accent} stopOpacity={opacity} />
    </linearGradient>
    <rect y={top} width={WIDTH} height={HEIGHT - top} fill={`url(#${id('fade')})`} />
  </>
)

/** How a style treats its picture. */
export const STYLE_PATTERNS: Readonly<Record<string, Pattern>> = {
  grain: {
    // The vignette comes last, so it darkens the grain too.
    overlay: (drawing) => (
      <>
        {noise(drawing, 0.85, 0.22)}
        {vignette(drawing)}
      </>
    ),
  },
  halftone: {
    // Dots of radius 1.3 cover about a fifth of a 5 by 5 tile, and multiplying lets them only
    // darken.
    overlay: (drawing) => (
      <Tiled drawing={drawing} size={5} opacity={0.3} blend="multiply">
        <circle cx="2.500" cy="2.500" r="1.300" fill={drawing.main} />
      </Tiled>
    ),
  },
  pixels: {
    // Only the raster is laid over it; the scene keeps its smooth shapes.
    overlay: (drawing) => (
      <Tiled drawing={drawing} size={8}>
        {grid(8, drawing.main, 0.35)}
      </Tiled>
    ),
  },
  neon: {
    // Blurs the scene, strengthens the blur's alpha by 1.6 and screens it with the sharp original,
    // which can only get lighter by it.
    filter: ({ id }) => (
      <Region id={id('scene')} by={0.05}>
        <feGaussianBlur stdDeviation="2" />
        <feComponentTransfer result="glow">
          <feFuncA type="linear" slope="1.600" />
        </feComponentTransfer>
        <feBlend in="SourceGraphic" in2="glow" mode="screen" />
      </Region>
    ),
    overlay: (drawing) => fade(drawing, 60, 0.35),
  },
  wash: { bleeds: true, filter: wobble(0.02, 12), overlay: (drawing) => noise(drawing, 0.9, 0.14) },
  paper: {
    filter: ({ id }) => (
      <Region id={id('scene')} by={0.05}>
        <feDropShadow dx="0" dy="1.500" stdDeviation="1" floodColor="#000" floodOpacity="0.450" />
      </Region>
    ),
  },
  clay: {
    bleeds: true,
    filter: wobble(0.08, 2.5),
    overlay: (drawing) => (
      <>
        <radialGradient id={drawing.id('shine')} cx="0.2" cy="0.1" r="0.6">
          <stop offset="0" stopColor="#fff" stopOpacity="0.120" />
          <stop offset="1" stopColor="#fff" stopOpacity="0" />
        </radialGradient>
        <Whole fill={`url(#${drawing.id('shine')})`} />
        {vignette(drawing, 0.3)}
      </>
    ),
  },
  mono: {
    // Takes the colour out first and then raises the contrast: 0.5 becomes 0.55, while values
    // below 0.08 turn black and those above 0.85 white. Nothing moves outwards, so the region
    // needs no margin.
    filter: ({ id }) => (
      <Region id={id('scene')} by={0}>
        <feColorMatrix type="saturate" values="0" />
        <feComponentTransfer>
          <feFuncR type="linear" slope="1.300" intercept="-0.100" />
          <feFuncG type="linear" slope="1.300" intercept="-0.100" />
          <feFuncB type="linear" slope="1.300" intercept="-0.100" />
        </feComponentTransfer>
      </Region>
    ),
    // A slanted beam of light, then stripes that fill half of each 9 unit tile. The stripes have
    // an id of their own beside that of the vignette.
    overlay: (drawing) => (
      <>
        <polygon points={points([20, 0], [62, 0], [130, 90], [60, 90])} fill="#fff" opacity="0.1" />
        <pattern
          id={drawing.id('blinds')}
          width="9"
          height="9"
          patternUnits="userSpaceOnUse"
          patternTransform="rotate(20)"
        >
          <rect width="9" height="4.500" />
        </pattern>
        <rect x="100" width="60" height={HEIGHT} fill={`url(#${drawing.id('blinds')})`} opacity="0.450" />
        {vignette(drawing, 0.7)}
      </>
    ),
  },
  horizon: { overlay: (drawing) => fade(drawing, HEIGHT * 0.4, 0.28) },
  scanlines: {
    filter: ({ id }) => (
      <Region id={id('scene')} by={0.05}>
        {colorSplit(1.5)}
      </Region>
    ),
    // Dark lines take 1.2 of every 3 units. The accent bar comes after them and stays unstriped.
    overlay: (drawing) => (
      <>
        <Tiled drawing={drawing} size={3} opacity={0.35}>
          <rect width="3" height="1.200" />
        </Tiled>
        <rect x="128" y="78" width="22" height="4" fill={drawing.accent} />
      </>
    ),
  },
  grid: {
    overlay: (drawing) => (
      <Tiled drawing={drawing} size={12}>
        {grid(12, drawing.accent, 0.4)}
      </Tiled>
    ),
  },
  glitch: {
    bleeds: true,
    // A frequency of 0 across keeps the noise equal along a row, so whole rows slip sideways by up
    // to 8 units. The split reads the result named `shaken` and must follow it.
    filter: (drawing) => (
      <Region id={drawing.id('scene')} by={0.05}>
        {shaken(drawing, { type: 'turbulence', numOctaves: 1, baseFrequency: '0 0.5' }, 16, 'A')}
        {colorSplit(2.5, 'shaken')}
      </Region>
    ),
    // Three numbers a bar, in the order of the attributes; swapping `x` and `y` here would change
    // the picture.
    overlay: ({ accent, main, random }) =>
      times(7, (n) => (
        <rect
          key={n}
          x={random() * 120}
          y={random() * 86}
          width={10 + random() * 50}
          height="1.500"
          fill={n % 2 ? accent : main}
          opacity="0.800"
        />
      )),
  },
  brush: { bleeds: true, filter: wobble(0.05, 6), overlay: (drawing) => noise(drawing, 0.6, 0.12) },
  lines: {
    // The stroke runs along the tile's edge, so half of its width is visible.
    overlay: (drawing) => (
      <Tiled drawing={drawing} size={4} turn={45} opacity={0.35} blend="multiply">
        <path d="M0 0V4" stroke={drawing.main} strokeWidth="1" />
      </Tiled>
    ),
  },
  bokeh: {
    // One blur for the whole group. Each circle takes four numbers, 28 in all.
    overlay: ({ id, accent, random }) => (
      <>
        <filter id={id('soft')}>
          <feGaussianBlur stdDeviation="2.500" />
        </filter>
        <g filter={`url(#${id('soft')})`}>
          {times(7, (n) => (
            <circle
              key={n}
              cx={random() * WIDTH}
              cy={random() * HEIGHT}
              r={3 + random() * 8}
              fill={n % 2 ? accent : '#fff'}
              opacity={0.15 + random() * 0.3}
            />
          ))}
        </g>
      </>
    ),
  },
  flat: {},
  gradient: {
    // White light from the upper left corner that is gone at 45 % of the diagonal.
    overlay: ({ id }) => (
      <>
        <linearGradient id={id('sheen')} x1="0" y1="0" x2="1" y2="1">
          <stop offset="0" stopColor="#fff" stopOpacity="0.300" />
          <stop offset="0.450" stopColor="#fff" stopOpacity="0" />
        </linearGradient>
        <Whole fill={`url(#${id('sheen')})`} />
      </>
    ),
  },
}
