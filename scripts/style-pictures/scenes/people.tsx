/*
 * Six scene functions that each turn a palette (ground, accent, main) into an SVG fragment with a
 * figure or face as its subject. Elements are painted in source order, so the sequence of the JSX
 * is the depth of the picture and moving a line can hide a shape. Coordinates are written by hand
 * for a frame 160 wide and 90 high, while full-size rects take WIDTH and HEIGHT, so changing those
 * constants would not rescale the drawings. Gradients get their names through id(), and the same
 * call must be repeated in the url() that uses them. Only the street scene draws on random; the
 * others depend on the palette and id alone.
 */
import { shadeColor as shade } from '../color'
import { Ground, Line, Person } from '../parts'
import { HEIGHT, points, type Scene, times, WIDTH } from '../types'

const portrait: Scene = ({ ground, accent, main, id }) => {
  const dark = shade(main, -0.72)
  // The tinted silhouette is painted first and pushed right by 1.6 and up by 0.6, then the dark
  // one covers it, so what remains is a rim of light along the right. At the shoulder the tint
  // reaches 108 + 1.6 = 109.6 against 106 for the dark shape, while on the left it starts at 41.6,
  // hidden behind the dark edge at 38. Swapping the two would cover the figure with the tint. The
  // halo keeps one colour at both stops and fades only its opacity, so it melts into the ground.
  return (
    <>
      <Ground id={id} color={ground} from={shade(ground, -0.25)} to={shade(ground, 0.12)} />
      <radialGradient id={id('halo')} cx="0.62" cy="0.42" r="0.5">
        <stop offset="0" stopColor={accent} stopOpacity="0.75" />
        <stop offset="1" stopColor={accent} stopOpacity="0" />
      </radialGradient>
      <rect width={WIDTH} height={HEIGHT} fill={`url(#${id('halo')})`} />
      <rect y="63" width={WIDTH} height="0.7" fill={shade(accent, 0.3)} opacity="0.6" />
      <circle cx="132" cy="60" r="2" fill={shade(accent, 0.7)} />
      <g fill={shade(accent, 0.45)} transform="translate(1.6 -0.6)">
        <path d="M40 90Q42 66 66 61L67 54Q56 46 57 33 58 17 74 16 91 17 91 34 90 47 82 54L83 61Q106 66 108 90Z" />
      </g>
      <path
        d="M38 90Q40 66 65 61.500L66 54Q55 46 56 33 57 17 73 16 89 17 89 34 88 47 81 54L82 61.500Q104 66 106 90Z"
        fill={dark}
      />
      <path d="M56 34Q52 14 73 12 93 13 90 33 86 22 74 22 61 22 56 34Z" fill={shade(main, -0.85)} />
      <Line d="M89 33Q89 45 82 53L82.500 60Q100 65 105 84" stroke={shade(accent, 0.55)} strokeWidth="0.9" />
    </>
  )
}

const street: Scene = ({ ground, accent, main, random, id }) => {
  // Left edges of the houses. They must stay ascending and distinct: each width is measured to the
  // next entry, and the value is also the React key.
  const houses = [0, 22, 40, 66, 92, 110, 136]
  // The walls end at y 62, exactly where the pavement begins. The road widens from 20 units there
  // to 88 at the bottom edge, which gives the depth. The ellipse of light is centred on the foot
  // of the lamp post at 118,80, so move both together.
  return (
    <>
      <Ground id={id} color={ground} />
      {houses.map((x, index) => {
        // Leaves a gap of 1 before the next house, and the last one runs towards the frame edge at
        // 160. The first gets 22 - 0 - 1 = 21, the last 160 - 136 - 1 = 23.
        const width = (houses[index + 1] ?? 160) - x - 1
        // Varies the roofline without using random, so heights depend on position alone. Indexes 0
        // to 3 give 10, 27, 18 and 35; the remainder stays below 26, so a top is never lower than
        // 35 and the wall down to 62 is at least 27 high.
        const top = 10 + ((index * 17) % 26)
        // Window counts are rounded down so the grid stays inside the wall. With top 10 and width
        // 21 there are 5 rows and 3 columns; the last window ends at x 17.5 and y 50.5. Each
        // window takes one random number, row by row, so adding a house or changing its size
        // shifts the draws of all later windows.
        return (
          <g key={x} fill={shade(main, -0.45 + (index % 3) * 0.14)}>
            <rect x={x} y={top} width={width} height={62 - top} />
            {times(Math.floor((54 - top) / 8), (row) =>
              times(Math.floor(width / 6), (column) => (
                <rect
                  key={`${row}.${column}`}
                  x={x + 2.5 + column * 6}
                  y={top + 4 + row * 8}
                  width="3"
                  height="4.5"
                  fill={random() > 0.45 ? shade(accent, 0.35) : shade(main, -0.65)}
                />
              )),
            )}
          </g>
        )
      })}
      <polygon points={points([0, 62], [160, 62], [160, 90], [0, 90])} fill={shade(main, -0.62)} />
      <polygon points={points([70, 62], [90, 62], [124, 90], [36, 90])} fill={shade(main, -0.5)} />
      <ellipse cx="118" cy="80" rx="17" ry="3.500" fill={accent} opacity="0.35" />
      <Line d="M118 80V34Q118 29 112 29" stroke={shade(main, -0.85)} strokeWidth="1.5" />
      <circle cx="111" cy="30.500" r="2.600" fill={shade(accent, 0.6)} />
      <Person x={52} y={82} size={24} fill={shade(main, -0.88)} />
      <Person x={62} y={80} size={22} fill={shade(main, -0.82)} />
    </>
  )
}

const detective: Scene = ({ ground, accent, main, id }) => {
  const dark = shade(main, -0.88)
  // The light cone opens from x 84 to 90 at the lamp to x 54 to 116 at y 78, and the ellipse on
  // the ground (85 plus or minus 31) has that same span, so neither can be moved alone. Cone, pool
  // and cast shadow come before the dark group, which keeps the figure solid against the light.
  // The smoke starts beside the glowing dot; its T command mirrors the previous control point,
  // 95,34 about 92,29 to 89,24, so the curl swings to the other side.
  return (
    <>
      <Ground id={id} color={ground} from={shade(ground, -0.3)} to={shade(ground, 0.08)} />
      <rect x="0" y="8" width="38" height="58" fill={shade(main, -0.6)} />
      <rect x="120" y="0" width="40" height="66" fill={shade(main, -0.5)} />
      <rect y="66" width={WIDTH} height="24" fill={shade(main, -0.7)} />
      <linearGradient id={id('cone')} x1="0" y1="0" x2="0" y2="1">
        <stop offset="0" stopColor={accent} stopOpacity="0.85" />
        <stop offset="1" stopColor={accent} stopOpacity="0.1" />
      </linearGradient>
      <polygon points={points([84, 15], [90, 15], [116, 78], [54, 78])} fill={`url(#${id('cone')})`} />
      <ellipse cx="85" cy="78" rx="31" ry="5" fill={accent} opacity="0.5" />
      <Line d="M104 82V12H87V15" stroke={dark} strokeWidth="1.600" />
      <polygon points={points([80, 78], [87, 78], [30, 90], [4, 90])} fill="#000" opacity="0.55" />
      <g fill={dark}>
        <ellipse cx="83" cy="36.500" rx="9" ry="1.800" />
        <path d="M77.500 36Q78 30 83 30.500 88 30 88.500 36Z" />
        <path d="M79 37H87V42L92 46 93 62 90 63 90 72 87 78H84L83 66 82 78H78.500L76 72 76 63 73 62 74 46 79 42Z" />
      </g>
      <circle cx="90" cy="41" r="0.800" fill="#ff8a4a" />
      <Line d="M91 40Q95 34 92 29T96 20" stroke="#fff" strokeWidth="0.700" opacity="0.45" />
    </>
  )
}

const animeface: Scene = ({ ground, accent, main, id }) => {
  const hair = main
  // A fixed colour, so the face stays the same whatever the palette; the neck is derived from it.
  const skin = '#ffe3cf'
  // Draws one eye around a centre x, from the largest ellipse to the smallest, so each layer
  // leaves a ring of the one below. The two highlights sit at x - 1.6 and x + 1.6 for both eyes
  // rather than mirrored, so the light seems to come from one side. The calls with 68 and 92 lie
  // 12 either side of the face's middle at 80.
  const eye = (x: number) => (
    <g key={x}>
      <ellipse cx={x} cy="49" rx="6" ry="8" fill="#fff" />
      <ellipse cx={x} cy="50" rx="4.800" ry="7" fill={shade(accent, -0.25)} />
      <ellipse cx={x} cy="51.500" rx="2.800" ry="4.500" fill={shade(accent, -0.75)} />
      <circle cx={x - 1.6} cy="46.500" r="1.900" fill="#fff" />
      <circle cx={x + 1.6} cy="54" r="1" fill="#fff" />
      <Line d={`M${x - 7} 45Q${x} 38 ${x + 7} 45`} stroke={shade(hair, -0.6)} strokeWidth="1.600" />
    </g>
  )
  // Hair is split in two: the large shape goes behind the face and the lighter fringe over it,
  // with the eyes last so no strand crosses them. The nine rays meet at 80,45 behind the head and
  // begin at y -20, above the frame, so their blunt ends stay out of view.
  return (
    <>
      <Ground id={id} color={ground} />
      {times(9, (n) => (
        <polygon key={n} points={`80,45 ${n * 22 - 10},-20 ${n * 22 - 2},-20`} fill="#fff" opacity="0.28" />
      ))}
      <path d="M46 90Q50 76 70 74H90Q110 76 114 90Z" fill={shade(accent, -0.1)} />
      <path d="M72 66H88V78Q80 84 72 78Z" fill={shade(skin, -0.12)} />
      <path
        d="M44 60 38 40 46 44 42 20 56 28 62 6 76 16 88 4 96 18 112 12 110 30 124 32 114 46 120 62 104 52 56 52Z"
        fill={hair}
      />
      <path d="M54 40Q54 72 80 74 106 72 106 40 104 24 80 24 56 24 54 40Z" fill={skin} />
      <path
        d="M52 46 56 26 66 18 84 16 102 24 108 46 100 34 94 44 88 30 80 44 74 30 64 44 62 34Z"
        fill={shade(hair, 0.12)}
      />
      {eye(68)}
      {eye(92)}
      <ellipse cx="60" cy="60" rx="4" ry="2" fill="#ff8fa0" opacity="0.6" />
      <ellipse cx="100" cy="60" rx="4" ry="2" fill="#ff8fa0" opacity="0.6" />
      <Line d="M76 65Q80 69 84 65" stroke="#a8483f" strokeWidth="1.200" />
    </>
  )
}

const hero: Scene = ({ ground, accent, main }) => {
  // Corner points of the burst, joined later into one polygon. The count must be even: radii
  // alternate, and an odd count would put two long ones side by side where the outline closes.
  const star = times(24, (n) => {
    const far = n % 2 ? 17 : 29
    const angle = (n / 24) * 2 * Math.PI
    // The horizontal radius is stretched by 1.25 to make the burst wider than tall. Point 0 lands
    // at 40 + 29 * 1.25 = 76.25,32 and point 6 at 40,61. The centre 40,32 is also the pivot of the
    // tilted lettering.
    return `${40 + far * 1.25 * Math.cos(angle)},${32 + far * Math.sin(angle)}`
  })
  // Cape, body, face and hair share the group's outline and are stacked in that order. The rays
  // converge on 104,62, behind the figure, and start at y -30, outside the frame.
  return (
    <>
      <rect width={WIDTH} height={HEIGHT} fill={ground} />
      {times(10, (n) => (
        <polygon key={n} points={`104,62 ${n * 34 - 70},-30 ${n * 34 - 54},-30`} fill={shade(ground, 0.4)} />
      ))}
      <polygon points={star.join(' ')} fill={accent} stroke="#111" strokeWidth="1.600" />
      <text
        x="40"
        y="38"
        textAnchor="middle"
        fontFamily="Inter Variable, sans-serif"
        fontWeight="900"
        fontSize="16"
        fill="#fff"
        stroke="#111"
        strokeWidth="0.900"
        transform="rotate(-8 40 32)"
      >
        POW!
      </text>
      <g stroke="#111" strokeWidth="1.600">
        <path d="M62 90 76 66 92 60 118 62 146 74 160 90Z" fill={accent} />
        <path d="M84 90Q86 70 98 66L116 68Q130 74 132 90Z" fill={main} />
        <path
          d="M94 66Q88 58 91 50L86 45 91 42Q90 22 108 20 126 20 126 40 126 56 114 64L112 70H98Z"
          fill="#f6c9a3"
        />
        <path d="M90 41Q88 20 108 17 130 18 127 44L114 42 104 40 100 34Z" fill={main} />
      </g>
      <path d="M91 41 103 39 101 45 92 46Z" fill="#fff" stroke="#111" strokeWidth="1" />
      <path d="M92 57 100 56" stroke="#111" strokeWidth="1.400" />
      <path
        d="M134 10H154Q158 10 158 14V26Q158 30 154 30H142L134 37 136 30Q130 30 130 26V14Q130 10 134 10Z"
        fill="#fff"
        stroke="#111"
        strokeWidth="1.400"
      />
      <path d="M143 14H147L146 23H144Z" fill="#111" />
      <circle cx="145" cy="26" r="1.300" fill="#111" />
    </>
  )
}

const panels: Scene = ({ ground, accent, main }) => {
  // Each row holds the panel outline, the centre of its face and a mood number. The mood drives
  // everything that differs: odd ones get the main tint, 0 curves the mouth down to a smile, 2
  // flattens the eyes and drops their highlights, 3 fills the mouth and adds the burst of lines.
  const frames: [string, number, number, number][] = [
    ['0,0 92,0 74,42 0,42', 38, 22, 0],
    ['96,0 160,0 160,42 78,42', 122, 22, 1],
    ['0,46 60,46 48,90 0,90', 26, 70, 2],
    ['64,46 160,46 160,90 52,90', 108, 70, 3],
  ]
  // The thick black strokes come last because hair and burst lines may cross a panel edge. They
  // run midway through the 4-unit gaps between outlines, for instance y 44 between 42 and 46, so
  // changing an outline means moving its stroke too. Burst lines end alternately at y 90 and 46,
  // the bottom and top of the fourth panel.
  return (
    <>
      <rect width={WIDTH} height={HEIGHT} fill={shade(accent, -0.7)} />
      {frames.map(([shape, x, y, mood]) => (
        <g key={shape}>
          <polygon points={shape} fill={mood % 2 ? shade(main, 0.35) : ground} />
          {mood === 3 &&
            times(12, (n) => (
              <path
                key={n}
                d={`M${x} ${y}L${56 + n * 10} ${n % 2 ? 46 : 90}`}
                stroke={shade(accent, -0.4)}
                strokeWidth="0.400"
              />
            ))}
          <path
            d={`M${x - 17} ${y - 4}L${x - 13} ${y - 17} ${x - 4} ${y - 14} ${x + 3} ${y - 20} ${x + 9} ${y - 13} ${x + 18} ${y - 14} ${x + 16} ${y}Z`}
            fill={shade(main, -0.75)}
          />
          <path
            d={`M${x - 13} ${y - 7}Q${x - 13} ${y + 13} ${x} ${y + 16} ${x + 13} ${y + 13} ${x + 13} ${y - 7}L${x + 5} ${y - 11} ${x - 2} ${y - 7} ${x - 7} ${y - 11}Z`}
            fill="#fff"
            stroke="#111"
            strokeWidth="0.800"
          />
          {[-6, 6].map((side) => (
            <g key={side}>
              <ellipse cx={x + side} cy={y} rx="2.600" ry={mood === 2 ? 0.6 : 3.4} fill="#111" />
              {mood !== 2 && <circle cx={x + side - 0.8} cy={y - 1.3} r="1" fill="#fff" />}
            </g>
          ))}
          <path
            d={`M${x - 3} ${y + 9}Q${x} ${y + (mood === 0 ? 12 : 7)} ${x + 3} ${y + 9}`}
            fill={mood === 3 ? '#111' : 'none'}
            stroke="#111"
            strokeWidth="0.900"
          />
        </g>
      ))}
      <path d="M94 0 76 42M62 46 50 90" stroke="#000" strokeWidth="3.500" />
      <path d="M0 44H160" stroke="#000" strokeWidth="3.500" />
    </>
  )
}

/**
 * Shorthand properties make each constant's name its key, so renaming a scene also changes the key
 * seen by importers.
 */
export const PEOPLE = { portrait, street, detective, animeface, hero, panels }
