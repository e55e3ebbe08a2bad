/*
 * Each scene turns the palette it is handed into SVG elements for a canvas of 160 by 90, and
 * THINGS hands them on by name. SVG paints in document order, so the backdrop comes first and
 * whatever should hide a seam or an end comes later. Colours come from ground, accent and main, or
 * are shaded from them, while fixed hex values stay the same in any style. Gradients get their
 * names from id(), and the same id() call must be repeated where a fill refers to them.
 */
import { shadeColor as shade } from '../color'
import { Cog, circles, Ground, Line } from '../parts'
import { HEIGHT, points, type Scene, times, WIDTH } from '../types'

/**
 * The cone of light starts above the canvas at y -4, so its cut top edge is out of sight, and
 * widens to 88 at y 62, just past the 80 of the plinth's top. The plinth comes after the cone and
 * before the reflection, so both lie where the eye expects them.
 */
const product: Scene = ({ ground, accent, main, id }) => {
  // One outline serves the bottle and its reflection, so a change here reaches both. The matrix
  // maps y to 90.5 - 0.55y: the base at 56 lands at 59.7 and the top at 17 lands at 81.15, a
  // flattened mirror image just below the bottle.
  const bottle = 'M73 56V34Q73 29 77 26V17H83V26Q87 29 87 34V56Z'
  return (
    <>
      <Ground id={id} color={ground} from={shade(ground, -0.3)} to={shade(ground, 0.14)} />
      <linearGradient id={id('cone')} x1="0" y1="0" x2="0" y2="1">
        <stop offset="0" stopColor={accent} stopOpacity="0.55" />
        <stop offset="1" stopColor={accent} stopOpacity="0.06" />
      </linearGradient>
      <polygon points={points([70, -4], [90, -4], [124, 62], [36, 62])} fill={`url(#${id('cone')})`} />
      <ellipse cx="80" cy="60" rx="40" ry="7.500" fill={shade(main, 0.25)} />
      <path
        d="M40 60V68Q40 76 80 76 120 76 120 68V60Q120 67.500 80 67.500 40 67.500 40 60Z"
        fill={shade(main, -0.35)}
      />
      <g transform="matrix(1 0 0 -0.550 0 90.500)" opacity="0.25">
        <path d={bottle} fill={accent} />
      </g>
      <linearGradient id={id('glass')}>
        <stop offset="0" stopColor={shade(accent, -0.45)} />
        <stop offset="0.280" stopColor={shade(accent, 0.65)} />
        <stop offset="0.450" stopColor={accent} />
        <stop offset="1" stopColor={shade(accent, -0.6)} />
      </linearGradient>
      <path d={bottle} fill={`url(#${id('glass')})`} />
      <rect x="76" y="12" width="8" height="7" rx="1" fill={shade(main, 0.55)} />
      <rect x="73" y="38" width="14" height="11" fill="#fff" opacity="0.85" />
      <path d="M76 42H84M76 45H81" stroke={shade(ground, 0.1)} strokeWidth="1.200" />
    </>
  )
}

/**
 * Bars, trend line and tick are placed by fixed numbers that fit the white card, which spans x 24
 * to 128 and y 10 to 80. Moving the card means moving them too.
 */
const chart: Scene = ({ ground, accent, main }) => {
  // Bars stand on y 72, so the last one, 50 high, starts at y 22 and x 34 + 5 * 14.5 = 106.5. The
  // line runs 6 above the bar tops, here through y 16, and leaves the card for a height above 56.
  // Heights are also the React keys and must differ. Index 5 is written out as the accented bar,
  // and a seventh bar would end at 130.5, past the card's edge.
  const heights = [14, 21, 19, 31, 38, 50]
  return (
    <>
      <rect width={WIDTH} height={HEIGHT} fill={ground} />
      <circle cx="20" cy="86" r="30" fill={main} opacity="0.1" />
      <rect x="24" y="10" width="104" height="70" rx="6" fill="#fff" />
      <path d="M32 28H120M32 42H120M32 56H120" stroke={main} strokeWidth="0.500" opacity="0.25" />
      {heights.map((height, n) => (
        <rect
          key={height}
          x={34 + n * 14.5}
          y={72 - height}
          width="9.500"
          height={height}
          rx="1.500"
          fill={n === 5 ? accent : main}
          opacity={n === 5 ? 1 : 0.45 + n * 0.1}
        />
      ))}
      <polyline
        points={heights.map((height, n) => `${38.7 + n * 14.5},${66 - height}`).join(' ')}
        fill="none"
        stroke={shade(accent, -0.2)}
        strokeWidth="1.700"
        strokeLinejoin="round"
      />
      <circle cx="134" cy="62" r="14" fill={accent} />
      <Line
        d="M127.500 62 132.500 67 141 57"
        stroke="#fff"
        strokeWidth="3"
        strokeLinecap="round"
        strokeLinejoin="round"
      />
    </>
  )
}

/**
 * The stripes keep inside the screen, which ends at y 64: with random() between 0 and 1 a stripe
 * is at most 1.8 high, less than the step of 2.05, and the last starts at 61.85 and ends by 63.65.
 * Each stripe draws its height first and its opacity second, 36 numbers in all, so another order
 * or count gives another picture from the same sequence.
 */
const tvset: Scene = ({ ground, accent, main, random, id }) => (
  <>
    <Ground id={id} color={ground} from={shade(ground, 0.08)} to={shade(ground, -0.25)} />
    <path d="M72 18 54-2M82 18 104-4" stroke={shade(main, 0.4)} strokeWidth="1.300" />
    <rect x="30" y="16" width="92" height="58" rx="7" fill={shade(main, -0.45)} />
    <rect x="33" y="19" width="86" height="52" rx="5" fill={shade(main, -0.25)} />
    <rect x="38" y="24" width="58" height="42" rx="8" fill="#0a0d18" />
    <rect x="40" y="26" width="54" height="38" rx="7" fill={shade(main, 0.1)} />
    {times(18, (n) => (
      <rect
        key={n}
        x="41"
        y={27 + n * 2.05}
        width="52"
        height={0.5 + random() * 1.3}
        fill={n % 3 === 0 ? accent : n % 3 === 1 ? '#fff' : main}
        opacity={0.2 + random() * 0.7}
      />
    ))}
    <Line d="M46 30Q52 27 62 28" stroke="#fff" strokeWidth="1.600" opacity="0.6" strokeLinecap="round" />
    <g fill={shade(main, 0.35)}>{circles([108, 32, 5], [108, 46, 5])}</g>
    <path d="M108 28V32M105 46H108" stroke={ground} strokeWidth="1.300" />
    {[56, 59, 62].map((y) => (
      <path key={y} d={`M102 ${y}H114`} stroke={ground} strokeWidth="1.100" />
    ))}
    <path d="M44 74 40 82M108 74 112 82" stroke={shade(main, -0.6)} strokeWidth="3" />
    <rect y="82" width={WIDTH} height="8" fill={shade(ground, -0.45)} />
    <rect x="124" y="70" width="28" height="12" rx="1.500" fill={shade(main, -0.6)} />
    <rect x="127" y="73" width="14" height="2.400" fill="#05070d" />
    <circle cx="147" cy="78" r="1.200" fill={accent} />
  </>
)

/**
 * The table is painted after the curtain and covers its hem below y 60. Blossoms follow the stems
 * to hide their ends, as at 44,6 and 74,4. Grapes of radius 3 stand 5 apart, so neighbours overlap
 * by 1, and the second row is shifted by half a step. Cloth, fruit and stems have fixed colours
 * and ignore the palette.
 */
const stilllife: Scene = ({ ground, accent, main, id }) => (
  <>
    <Ground id={id} color={ground} from={shade(ground, -0.15)} to={shade(ground, 0.18)} />
    <path d="M110 0H160V60Q136 50 120 62 126 30 110 0Z" fill={main} opacity="0.6" />
    <Line
      d="M122 0Q134 30 126 58M140 0Q146 30 142 54"
      stroke={shade(main, -0.45)}
      strokeWidth="1.500"
      opacity="0.7"
    />
    <path d="M0 60H160V90H0Z" fill={shade(main, -0.45)} />
    <path d="M16 60Q60 56 116 60L106 78Q62 70 28 80Z" fill="#f3e8d0" />
    <Line d="M40 60Q46 70 42 76M84 59Q82 66 88 73" stroke="#b8a888" strokeWidth="0.900" />
    <path
      d="M56 62Q40 58 42 42 44 33 52 31L51 21H67L66 31Q74 33 76 42 78 58 62 62Z"
      fill={shade(accent, -0.05)}
    />
    <Line d="M47 40Q50 34 55 33" stroke={shade(accent, 0.6)} strokeWidth="2" strokeLinecap="round" />
    <Line d="M59 22Q54 8 44 6M59 22Q62 6 74 4M59 22V4" stroke="#4d6b3a" strokeWidth="1.300" />
    <g fill={shade(accent, 0.45)}>{circles([44, 6, 4.8], [59, 3, 4.8], [68, 12, 4.8])}</g>
    <g fill={shade(main, 0.45)}>{circles([74, 4, 3.8], [51, 12, 3.8])}</g>
    <circle cx="88" cy="61" r="9" fill="#c8502f" />
    <circle cx="85" cy="58" r="3" fill="#e98a5b" />
    <Line d="M88 52Q89 48 92 47" stroke="#4a3420" strokeWidth="1.200" />
    <circle cx="104" cy="64" r="8" fill="#d9a23a" />
    <path d="M30 70Q24 56 32 52 42 56 40 70Z" fill="#8ba24a" />
    <g fill="#553a63" stroke="#2d1d38" strokeWidth="0.300">
      {circles([112, 70, 3], [117, 70, 3], [122, 70, 3], [127, 70, 3])}
      {circles([114.5, 75, 3], [119.5, 75, 3], [124.5, 75, 3])}
    </g>
  </>
)

/**
 * Sixteen steps of 10 cover the width; the horizontal lines from n = 10 on fall below the canvas
 * and do not show. The dark slice is fitted to its neighbours: it runs from the circle's centre at
 * x 58 to the square's left edge at x 76, and ends at the circle's lowest point, 40 + 26 = 66.
 */
const shapes: Scene = ({ ground, accent, main }) => (
  <>
    <rect width={WIDTH} height={HEIGHT} fill={ground} />
    {times(16, (n) => (
      <path key={n} d={`M${n * 10} 0V90M0 ${n * 10}H160`} stroke="#000" strokeWidth="0.300" opacity="0.13" />
    ))}
    <circle cx="58" cy="40" r="26" fill={accent} />
    <rect x="76" y="28" width="44" height="44" fill={main} />
    <path d="M58 40A26 26 0 0 1 76 28V58A26 26 0 0 1 58 66Z" fill="#17181c" opacity="0.85" />
    <polygon points={points([98, 8], [142, 8], [120, 46])} fill="#f2b62c" />
    <rect x="12" y="70" width="118" height="6" fill="#17181c" transform="rotate(-14 70 73)" />
    <circle cx="136" cy="72" r="7" fill="none" stroke="#17181c" strokeWidth="3" />
  </>
)

/**
 * The bars on the screen stand on y 56, so the tallest, 28 high, begins at y 28, below the
 * screen's top at 23. As their heights serve as keys, no two may be equal, and index 4 marks the
 * accented last bar.
 */
const laptop: Scene = ({ ground, accent, main }) => (
  <>
    <rect width={WIDTH} height={HEIGHT} fill={ground} />
    <rect y="70" width={WIDTH} height="20" fill={shade(main, 0.78)} />
    <path d="M0 70H160" stroke={main} strokeWidth="1.300" />
    <rect x="44" y="18" width="72" height="47" rx="4" fill="#fff" stroke={main} strokeWidth="2" />
    <rect x="49" y="23" width="62" height="37" rx="1.500" fill={shade(main, 0.88)} />
    {[9, 15, 12, 22, 28].map((height, n) => (
      <rect
        key={height}
        x={55 + n * 10.5}
        y={56 - height}
        width="7"
        height={height}
        fill={n === 4 ? accent : main}
      />
    ))}
    <path
      d="M34 65H126L132 73Q132 75 129 75H31Q28 75 28 73Z"
      fill="#fff"
      stroke={main}
      strokeWidth="2"
      strokeLinejoin="round"
    />
    <path d="M72 70H88" stroke={main} strokeWidth="1.500" />
    <path
      d="M136 58H148V70Q148 74 142 74 136 74 136 70ZM148 61Q153 61 153 65 153 69 148 69"
      fill="#fff"
      stroke={accent}
      strokeWidth="1.800"
    />
    <Line d="M140 53Q138 50 140 47M144 53Q142 50 144 47" stroke={accent} strokeWidth="1.200" />
    <path d="M10 62H26L24 75H12Z" fill="#fff" stroke={main} strokeWidth="1.800" />
    <path
      d="M18 62V44M18 54Q8 52 8 42 16 44 18 54ZM18 50Q28 46 28 36 19 38 18 50Z"
      fill="#dff0dc"
      stroke="#3f8a52"
      strokeWidth="1.600"
    />
  </>
)

/**
 * The thin lines repeat the cogs' numbers by hand: the measure runs from 56 - 29 = 27 to 56 + 29 =
 * 85, and the dashed axes cross at both centres. A cog that moves or grows needs them changed as
 * well. The small rectangle in the ground colour interrupts the measure so that the text stays
 * legible, and must stay between the two.
 */
const gear: Scene = ({ ground, accent, main }) => (
  <>
    <rect width={WIDTH} height={HEIGHT} fill={ground} />
    <Cog x={56} y={44} radius={29} teeth={16} stroke={main} />
    <circle cx="56" cy="44" r="17" fill="none" stroke={main} strokeWidth="0.500" />
    <Cog x={106} y={56} radius={19} teeth={11} stroke={main} />
    <path
      d="M20 44H92M56 8V80M84 56H130M106 32V80"
      stroke={accent}
      strokeWidth="0.400"
      strokeDasharray="4 1.500 1 1.500"
    />
    <path d="M56 44 106 56" stroke={accent} strokeWidth="0.700" strokeDasharray="2.500 2" />
    <path
      d="M27 44V84M85 44V84M27 82H85M27 82 31 80.500V83.500ZM85 82 81 80.500V83.500Z"
      stroke={accent}
      strokeWidth="0.500"
      fill={accent}
    />
    <rect x="50" y="78" width="12" height="7" fill={ground} />
    <text x="56" y="84" textAnchor="middle" fontSize="6" fontFamily="monospace" fill={main}>
      44
    </text>
    <Line d="M120 43 138 26H152" stroke={accent} strokeWidth="0.500" />
    <rect x="122" y="74" width="34" height="12" fill="none" stroke={main} strokeWidth="0.600" />
    <path d="M122 80H156M138 74V86" stroke={main} strokeWidth="0.400" />
  </>
)

/**
 * Shorthand makes each constant's name its key, so renaming a scene also changes the name it is
 * looked up by.
 */
export const THINGS = { product, chart, tvset, stilllife, shapes, laptop, gear }
