/*
 * Draws outdoor scenes as layers of SVG shapes, each from the ground, accent and main colour of a
 * style. Later shapes cover earlier ones, so every scene runs from the sky to the foreground, and
 * many shapes rely on a later one to hide their lower edge. Lighter and darker shades of the three
 * colours give depth. Some scenes also take numbers from the drawing's `random`; overlays take
 * theirs afterwards, so another count here changes them as well. Many paths write the right and
 * lower edge as 160 and 90, and have to follow if WIDTH or HEIGHT changes.
 */
import { shadeColor as shade } from '../color'
import { Cloud, circles, Ground, Line, Person } from '../parts'
import { HEIGHT, type Scene, times, WIDTH } from '../types'

/**
 * The hills go from a light to a dark shade of the main colour as they come nearer. The animal is
 * drawn around its own origin, so the translation alone moves it with its antlers.
 */
const wildlife: Scene = ({ ground, accent, main, id }) => {
  const dark = shade(main, -0.7)
  return (
    <>
      <Ground id={id} color={ground} to={shade(accent, 0.45)} />
      <circle cx="112" cy="36" r="13" fill={shade(accent, 0.35)} />
      <path d="M0 56Q30 38 66 50T160 44V90H0Z" fill={shade(main, 0.35)} />
      <path d="M0 66Q44 50 88 62T160 58V90H0Z" fill={shade(main, 0.05)} />
      <path d="M0 78Q50 64 100 74T160 72V90H0Z" fill={shade(main, -0.4)} />
      <Line d="M134 72Q136 52 132 40M135 56 143 46M134 50 127 43" stroke={dark} strokeWidth="1.800" />
      <g fill={shade(main, -0.5)}>{circles([132, 34, 10], [142, 41, 8], [123, 41, 7], [134, 26, 7])}</g>
      <g fill={dark} transform="translate(52 73)">
        <path d="M-15-13Q-6-17 5-15L9-24Q10-28 14-28L18-26 19-24 14-22 11-12Q11-8 8-7L8 2H6L5-6-8-6-10 3H-12L-12-6Q-16-8-15-13Z" />
        <Line
          d="M12-28Q6-34 8-42M9-36 4-39M14-28Q19-34 17-42M17-36 22-39M8-40 5-43M17-40 20-43"
          stroke={dark}
          strokeWidth="1.100"
        />
      </g>
    </>
  )
}

/**
 * The white cap begins at the far ridge's summit, 62 22, and the dark flank at the near one's, 76
 * 48. Whoever moves a summit has to move these with it.
 */
const landscape: Scene = ({ ground, accent, main, id }) => (
  <>
    <Ground id={id} color={ground} from={ground} to={shade(accent, 0.5)} />
    <circle cx="106" cy="34" r="15" fill={accent} />
    <circle cx="106" cy="34" r="21" fill={accent} opacity="0.22" />
    <path d="M0 62 22 38 38 52 62 22 84 50 102 36 126 56 144 44 160 58V90H0Z" fill={shade(main, 0.25)} />
    <path d="M62 22 53 33 60 35 65 31 72 35Z" fill="#fff" opacity="0.75" />
    <path d="M0 76 26 56 48 70 76 48 104 72 130 58 160 74V90H0Z" fill={shade(main, -0.25)} />
    <path d="M76 48 64 58 76 90 104 72Z" fill="#000" opacity="0.12" />
    <path d="M0 84Q40 76 80 82T160 80V90H0Z" fill={shade(main, -0.5)} />
  </>
)

const desert: Scene = ({ ground, accent, main, id }) => {
  // Grows upwards from its foot at `x`, `y`, 24 units high at size 1. The scale also applies to
  // the stroke, so at 0.7 it is 2.8 wide.
  const cactus = (x: number, y: number, size: number) => (
    <Line
      key={x}
      transform={`translate(${x} ${y}) scale(${size})`}
      d="M0 0V-24M0-10H-7V-17M0-13H7V-21"
      stroke="#2f6b46"
      strokeWidth="4"
      strokeLinecap="round"
    />
  )
  // The sand comes after the rocks and hides their flat feet at 64; the cacti come after the sand
  // and stand on it.
  return (
    <>
      <Ground id={id} color={ground} from={ground} to={shade(accent, 0.4)} />
      <circle cx="118" cy="30" r="12" fill={shade(accent, 0.3)} />
      <path d="M14 64V34H20V28H46V33H52V64Z" fill={shade(main, 0.15)} />
      <path d="M40 64V33H52V64Z" fill={shade(main, -0.2)} />
      <path d="M84 64V42H90V37H104V43H110V64Z" fill={shade(main, 0.3)} />
      <path d="M0 64Q60 56 160 62V90H0Z" fill={shade(accent, -0.12)} />
      <path d="M0 78Q70 66 160 76V90H0Z" fill={shade(main, 0.1)} />
      {cactus(70, 78, 1)}
      {cactus(136, 84, 1.25)}
      {cactus(22, 80, 0.7)}
    </>
  )
}

/**
 * The glitter widens by 2 and moves left by 1 with each stripe, so it stays centred on 54, below
 * the sun. The white shore has almost the same outline as the sand, 3 units higher, so only a
 * narrow line of foam is left of it.
 */
const beach: Scene = ({ ground, accent, main, id }) => (
  <>
    <Ground id={id} color={ground} from={ground} to={shade(accent, 0.45)} />
    <circle cx="54" cy="38" r="11" fill={shade(accent, 0.35)} />
    <rect y="44" width={WIDTH} height="22" fill={shade('#2f8fa8', 0.1)} />
    <g fill="#fff" fillOpacity="0.65">
      {times(7, (n) => (
        <rect key={n} x={46 - n} y={46 + n * 2.8} width={16 + n * 2} height="0.900" rx="0.450" />
      ))}
    </g>
    <path d="M0 66Q40 60 90 65T160 62V90H0Z" fill="#fff" opacity="0.75" />
    <path d="M0 69Q40 63 90 68T160 65V90H0Z" fill={shade(accent, 0.62)} />
    <path d="M118 84 108 44" stroke="#6b4a33" strokeWidth="1.300" />
    <path d="M84 54Q92 34 110 38 128 36 134 50Z" fill={main} />
    <path d="M96 51Q100 38 109 38 118 38 120 50Z" fill="#fff" opacity="0.85" />
    <Person x={74} y={82} size={18} fill={shade(main, -0.6)} />
    <Person x={84} y={83} size={14} fill={shade(main, -0.5)} />
  </>
)

const sailboat: Scene = ({ ground, accent, main, id }) => {
  // Eight arcs of 20 units make up the full width. The control point lies 5 above `y`, which lifts
  // each crest by 2.5; the path then closes along the lower edge.
  const wave = (y: number) =>
    `M0 ${y}${times(8, (n) => `Q${n * 20 + 10} ${y - 5} ${n * 20 + 20} ${y}`).join('')}V90H0Z`
  // The hull stands between the waves at 64 and 72, so the nearer one covers its bottom and the
  // boat sits in the water.
  return (
    <>
      <Ground id={id} color={ground} from={ground} />
      <Cloud x={20} y={20} fill="#fff" />
      <Cloud x={92} y={13} size={0.7} fill="#fff" />
      <path d="M120 62 123 28H133L136 62Z" fill="#fff" />
      <path d="M122 41H134L134.500 48H121.500Z" fill={accent} />
      <rect x="122" y="22" width="12" height="6" fill={shade(accent, 0.5)} />
      <path d="M121 22 128 16 135 22Z" fill={accent} />
      <path d="M104 66Q128 52 160 62V90H104Z" fill={shade(main, -0.35)} />
      <path d={wave(64)} fill={shade(main, 0.35)} />
      <path d="M62 18V64" stroke={shade(main, -0.6)} strokeWidth="1.400" />
      <path d="M64 20Q86 38 84 60H64Z" fill={accent} />
      <path d="M60 24 40 60H60Z" fill="#fff" />
      <path d="M36 63H90L82 74H46Z" fill={shade(main, -0.5)} />
      <path d={wave(72)} fill={main} />
      <path d={wave(81)} fill={shade(main, -0.25)} />
    </>
  )
}

const bamboo: Scene = ({ ground, accent, main, random }) => {
  // Leans around its foot on the lower edge, so that this stays in place at any angle.
  const stalk = (x: number, width: number, lean: number) => (
    <g key={x} transform={`rotate(${lean} ${x} 90)`} fill={main}>
      {times(6, (n) => {
        // Pieces 16 high stand 17 apart, and the gap of 1 shows as a joint. The six run from -10
        // to 91, beyond both edges, so a leaning stalk shows no end.
        const place = { x, y: -10 + n * 17, width, height: 16, rx: width / 3 }
        // Each piece takes one number for an opacity between 0.62 and 0.92.
        return <rect key={n} {...place} opacity={0.62 + random() * 0.3} />
      })}
    </g>
  )
  // Turns around the point where it is attached; positive angles point down to the right. The turn
  // is also the key, so leaves of one list need different ones.
  const leaf = (x: number, y: number, turn: number) => (
    <path
      key={turn}
      transform={`translate(${x} ${y}) rotate(${turn}) scale(1.1)`}
      d="M0 0Q9-4 20 0 9 3 0 0Z"
      fill={main}
      opacity="0.82"
    />
  )
  // The eye and the sign on the seal have the colour of the ground and look cut out. This scene
  // and others on a plain rectangle define no gradient and need no `id`.
  return (
    <>
      <rect width={WIDTH} height={HEIGHT} fill={ground} />
      <path d="M70 90Q96 44 120 62 140 50 160 74V90Z" fill={main} opacity="0.1" />
      {stalk(24, 6, 2)}
      {stalk(42, 4, -3)}
      {stalk(12, 3, 4)}
      {[20, 55, -12].map((turn) => leaf(30, 22, turn))}
      {[12, 48].map((turn) => leaf(46, 40, turn))}
      {leaf(28, 58, 30)}
      {[36, 4].map((turn) => leaf(44, 8, turn))}
      <Line d="M46 30Q78 24 108 33" stroke={main} strokeWidth="1.200" />
      <g fill={main}>
        <path d="M84 29Q82 20 90 18 98 16 102 23L112 29 101 29Q94 33 84 29Z" />
        <path d="M84.500 21 80 22.500 84.500 23.500Z" />
        <circle cx="88.500" cy="21" r="0.900" fill={ground} />
      </g>
      <rect x="136" y="66" width="12" height="12" rx="1.400" fill={accent} />
      <Line d="M139 69H145V72H139V75H145" stroke={ground} strokeWidth="1.100" />
    </>
  )
}

/**
 * The nine leaves take three numbers each and turn by up to 40 degrees either way around a common
 * point, which also spreads them. The feathers stand in rows of 4, 3 and 4; the middle row is
 * shifted by 2.5, half their distance, and so fills the gaps. Both glints lie to the left of their
 * pupils, as from one light.
 */
const owl: Scene = ({ ground, accent, main, random }) => (
  <>
    <rect width={WIDTH} height={HEIGHT} fill={ground} />
    <circle cx="112" cy="30" r="19" fill={shade(accent, 0.35)} />
    <circle cx="106" cy="25" r="3" fill={accent} opacity="0.35" />
    <circle cx="118" cy="35" r="4" fill={accent} opacity="0.3" />
    <Line d="M0 74Q50 62 100 70T160 62" stroke={main} strokeWidth="5" />
    <Line d="M104 70Q120 56 128 42M40 68Q30 54 16 50" stroke={main} strokeWidth="2.400" />
    {times(9, (n) => (
      <ellipse
        key={n}
        cx={112 + random() * 40}
        cy={44 + random() * 18}
        rx="4"
        ry="1.700"
        transform={`rotate(${random() * 80 - 40} 130 52)`}
        fill={main}
        opacity="0.75"
      />
    ))}
    <path d="M54 40Q50 18 58 12L64 18H82L88 12Q96 18 92 40 92 62 73 69 54 62 54 40Z" fill={main} />
    <path d="M62 44Q73 36 84 44 86 58 73 65 60 58 62 44Z" fill={shade(main, 0.45)} />
    <g stroke={main} strokeWidth="0.800">
      {times(3, (row) =>
        times(4 - (row % 2), (n) => (
          <Line key={`${row}${n}`} d={`M${64 + n * 5 + (row % 2) * 2.5} ${47 + row * 5}q2.500 3 5 0`} />
        )),
      )}
    </g>
    {[65, 81].map((x) => (
      <g key={x}>
        <circle cx={x} cy="29" r="7.400" fill={shade(accent, 0.65)} />
        <circle cx={x} cy="29" r="3.800" fill="#17130e" />
        <circle cx={x - 1.4} cy="27.500" r="1.200" fill="#fff" />
      </g>
    ))}
    <path d="M70.500 33H75.500L73 39Z" fill={shade(accent, -0.25)} />
    <path d="M66 68V73M70 69V74M76 69V74M80 68V73" stroke={shade(accent, -0.25)} strokeWidth="1.500" />
  </>
)

/**
 * The posts follow the handrail by a sine: the first starts at about 44, the fourth at the top of
 * the arch at 34.5. Every third hanging strand has the accent colour, and all begin above the
 * upper edge, so none shows its start. The lily pads, strands and blossoms take their numbers in
 * this order; one pad more would also move everything after it.
 */
const garden: Scene = ({ ground, accent, main, random, id }) => (
  <>
    <Ground id={id} color={ground} />
    <path d="M0 42Q34 26 70 38T160 30V90H0Z" fill={shade(main, 0.45)} />
    <path d="M0 54Q50 46 160 50V90H0Z" fill={shade(main, 0.12)} />
    <ellipse cx="84" cy="74" rx="74" ry="19" fill={shade(main, 0.62)} />
    <ellipse cx="92" cy="78" rx="46" ry="8" fill="#fff" opacity="0.25" />
    <path d="M40 62Q80 26 124 60L118 62Q80 38 47 65Z" fill={shade(accent, -0.15)} />
    <Line d="M40 54Q80 18 124 52" stroke={shade(accent, -0.35)} strokeWidth="1.800" />
    <g stroke={shade(accent, -0.35)} strokeWidth="1.200">
      {times(7, (n) => (
        <path key={n} d={`M${48 + n * 11.4} ${48 - Math.sin(((n + 0.7) / 7.4) * Math.PI) * 13.5}v9`} />
      ))}
    </g>
    <g fill={shade(main, -0.45)}>
      <ellipse cx="24" cy="74" rx="9" ry="5.400" />
      <ellipse cx="38" cy="80" rx="6" ry="3.600" />
      <ellipse cx="138" cy="76" rx="10" ry="6" />
    </g>
    <g fill={shade(main, -0.12)}>
      {times(6, (n) => (
        <ellipse key={n} cx={66 + random() * 56} cy={70 + random() * 12} rx="4" ry="1.500" />
      ))}
    </g>
    {times(15, (n) => (
      <Line
        key={n}
        d={`M${96 + n * 5} -2q${random() * 6 - 3} 14 ${random() * 8 - 4} ${14 + random() * 26}`}
        stroke={n % 3 ? shade(main, -0.25) : accent}
        strokeWidth="1.700"
        strokeLinecap="round"
      />
    ))}
    <g fill={shade(accent, 0.35)}>
      {times(22, (n) => (
        <circle key={n} cx={92 + random() * 68} cy={2 + random() * 30} r={0.9 + random() * 1.2} />
      ))}
    </g>
  </>
)

/**
 * The last line repeats the upper edge of the water before it without closing the path, so only
 * the crest gets an outline. The two paths have to change together, like the mountain and its cap.
 */
const wave: Scene = ({ ground, accent, main, random }) => (
  <>
    <rect width={WIDTH} height={HEIGHT} fill={ground} />
    <rect width={WIDTH} height="26" fill={main} opacity="0.14" />
    <path d="M88 66 108 38 114 34 120 38 142 66Z" fill={shade(main, 0.25)} />
    <path d="M104 43 108 38 114 34 120 38 124 43 119 41 115 45 110 41Z" fill={accent} />
    <path
      d="M0 90V34Q22 2 62 8 92 14 88 38 80 24 66 27 46 32 54 54 62 70 100 68 132 62 160 70V90Z"
      fill={main}
    />
    <path d="M0 66Q22 20 56 18 40 26 40 46 42 70 72 76L0 90Z" fill={shade(main, 0.32)} />
    <Line d="M14 78Q20 40 42 28M4 82Q8 56 20 44" stroke={accent} strokeWidth="1.500" opacity="0.8" />
    <g fill={accent}>
      {times(17, (n) => {
        // Goes from -2.5 to 0.54 radians. As `y` points down, that leads from the upper left over
        // the crest and down its right side.
        const angle = -2.5 + n * 0.19
        // A point on an ellipse around 62, 32: the first claw of foam lies near 40, 18 and the
        // last near 85, 44.
        const [x, y] = [62 + 27 * Math.cos(angle), 32 + 24 * Math.sin(angle)]
        // Everything after the start is relative, so the same claw can be put at any point.
        const foam = `M${x} ${y}q4-1 5 3 1 4-3 4-1-3-4-2Z`
        return <path key={n} d={foam} stroke={shade(main, -0.3)} strokeWidth="0.300" />
      })}
      {times(16, (n) => (
        <circle key={n} cx={82 + random() * 26} cy={14 + random() * 34} r={0.5 + random() * 0.9} />
      ))}
    </g>
    <path
      d="M96 74Q118 82 146 71L150 75Q122 88 94 78Z"
      fill="#b98a4e"
      stroke={shade(main, -0.4)}
      strokeWidth="0.600"
    />
    <g fill={shade(main, -0.5)}>{circles([108, 75, 2], [117, 75, 2], [126, 75, 2])}</g>
    <path d="M0 84Q30 76 60 84T120 84 160 82V90H0Z" fill={shade(main, -0.25)} />
    <Line d="M0 84Q30 76 60 84T120 84 160 82" stroke={accent} strokeWidth="1.300" />
  </>
)

/**
 * The keys are the names by which a style chooses its scene. `landscape` has to stay, as
 * `StyleScene` falls back on it for a name it does not find.
 */
export const NATURE = { wildlife, landscape, desert, beach, sailboat, bamboo, owl, garden, wave }
