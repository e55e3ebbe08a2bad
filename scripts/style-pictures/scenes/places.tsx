/*
 * Eight scene functions that turn a palette into an SVG fragment of a place, exported together
 * under their names. Each paints from back to front, so the order of the elements decides what
 * covers what. Repeated parts come from small local helpers or from loops whose positions are
 * computed from the index, while details such as masts, windows and doors are often placed by hand
 * to fit those results and must be moved along with them. The skyline and the platformer also
 * consume random numbers, in drawing order, so an extra draw early on changes everything drawn
 * from random after it.
 */
import { shadeColor as shade } from '../color'
import { Cloud, Cog, circles, Ground, Line } from '../parts'
import { HEIGHT, points, type Scene, times, WIDTH } from '../types'

const skyline: Scene = ({ ground, accent, main, random, id }) => {
  // Each row is left edge, top and width. Every tower starts 2 units before the previous one ends
  // (0 + 18 = 18 against 16), so no sky shows between them, and the later one lies in front. These
  // are plain number arrays, not tuples, so the types don't check that three values are present;
  // the `!` marks below simply assert it. The left edge is also the key and must stay unique.
  const towers = [
    [0, 26, 18],
    [16, 14, 20],
    [34, 32, 14],
    [46, 8, 22],
    [66, 24, 16],
    [80, 12, 24],
    [102, 30, 14],
    [114, 16, 20],
    [132, 26, 30],
  ]
  // The first tower has floor(34 / 5) = 6 rows and floor(16 / 4) = 4 columns of possible windows.
  // Each place takes one random number, and a lit one takes two more for colour and opacity, so
  // how many numbers are used depends on the results themselves. The three masts are placed by
  // hand on the middle of their towers, such as 46 + 22 / 2 = 57, and do not follow changes to the
  // table. The wet ground starts at y 66, where all towers end.
  return (
    <>
      <Ground id={id} color={ground} from={shade(ground, -0.3)} to={shade(main, -0.35)} />
      {towers.map(([x, top, width], index) => (
        <g key={x} fill={shade(ground, 0.06 + (index % 3) * 0.07)}>
          <rect x={x} y={top} width={width} height={66 - top!} />
          {times(Math.floor((60 - top!) / 5), (row) =>
            times(Math.floor((width! - 2) / 4), (column) =>
              random() > 0.52 ? (
                <rect
                  key={`${row}.${column}`}
                  x={x! + 2 + column * 4}
                  y={top! + 3 + row * 5}
                  width="2"
                  height="2.600"
                  fill={random() > 0.5 ? main : accent}
                  opacity={0.45 + random() * 0.55}
                />
              ) : null,
            ),
          )}
        </g>
      ))}
      <path d="M57 8V0M92 12V3M124 16V8" stroke={accent} strokeWidth="0.800" />
      <rect x="38" y="38" width="9" height="21" fill={accent} />
      <path d="M40 42H45M40 46H45M40 50H45M42.500 40V56" stroke="#fff" strokeWidth="0.900" />
      <rect x="94" y="28" width="24" height="9" rx="1.500" fill={main} />
      <path d="M97 32.500H115M97 35H109" stroke="#fff" strokeWidth="1.100" />
      <rect y="66" width={WIDTH} height="24" fill={shade(ground, -0.35)} />
      {times(34, (n) => (
        <rect
          key={n}
          x={random() * 156}
          y={67 + random() * 20}
          width={3 + random() * 12}
          height="0.900"
          fill={n % 2 ? accent : main}
          opacity={0.2 + random() * 0.5}
        />
      ))}
      {times(44, (n) => {
        // Two draws per raindrop, x before y. With random below 1, x can reach almost 170, beyond
        // the right edge, because drops lean left and would otherwise leave that side thinner.
        const [x, y] = [random() * 170, random() * 84]
        // The lowercase l is relative to the start, so a drop from 30,40 ends at 28.5,47 and all
        // drops share one slant.
        return <path key={n} d={`M${x} ${y}l-1.500 7`} stroke="#fff" strokeWidth="0.300" opacity="0.35" />
      })}
    </>
  )
}

/**
 * The stairs climb 8 right and 7 up per step, from 62,78 to 126,22. A tread of 2.6 and a front of
 * 4 make 6.6, less than the rise of 7, so the steps float apart by 0.4; the front's offset of 80.6
 * is the tread's 78 plus its height. The open door leaf hangs from x 40, the right side of the
 * opening, and narrows to x 34 to look turned. Three of the clouds come late so that they can
 * overlap the stairs and the island.
 */
const dreamscape: Scene = ({ ground, accent, main, id }) => (
  <>
    <Ground id={id} color={ground} from={ground} to={shade(main, 0.35)} />
    <circle cx="112" cy="30" r="24" fill={shade(accent, 0.25)} />
    <g fill={accent} fillOpacity="0.65">
      {circles([104, 22, 5], [122, 26, 3.4], [112, 42, 4], [98, 36, 2.4], [126, 40, 2])}
    </g>
    {times(9, (n) => (
      <g key={n}>
        <rect x={62 + n * 8} y={78 - n * 7} width="14" height="2.600" fill={shade(main, 0.5)} />
        <rect x={62 + n * 8} y={80.6 - n * 7} width="14" height="4" fill={shade(main, -0.3)} />
      </g>
    ))}
    <path d="M14 52H56Q50 66 35 66 20 66 14 52Z" fill={shade(main, -0.45)} />
    <path d="M14 52H56L55 55H15Z" fill={shade(main, -0.15)} />
    <rect x="28" y="27" width="14" height="25" fill={accent} />
    <rect x="30" y="29.500" width="10" height="22.500" fill={shade(ground, -0.45)} />
    <path d="M40 29.500 34 32V54L40 52Z" fill={shade(accent, 0.5)} />
    <Cloud x={2} y={74} size={1.4} fill="#ffffffcc" />
    <Cloud x={38} y={82} size={1.7} fill="#ffffffe0" />
    <Cloud x={126} y={78} size={1.5} fill="#ffffffcc" />
    <Cloud x={52} y={14} size={0.8} fill="#ffffff88" />
  </>
)

/**
 * The hull is symmetrical about x 74, and the ribs bend away from that line by a quarter of their
 * distance to it: the one at 46 has its control point at 39, the one at 74 stays straight, the one
 * at 102 goes to 109. Each rib starts with an absolute M, so the strings can be joined into a
 * single path. Gondola, struts and lamps are placed against the hull by hand, so shifting the ship
 * means shifting them all.
 */
const airship: Scene = ({ ground, accent, main, id }) => (
  <>
    <Ground id={id} color={ground} />
    <Cog x={136} y={16} radius={23} teeth={14} fill={shade(accent, 0.25)} />
    <Cog x={157} y={46} radius={14} teeth={10} fill={accent} />
    <Cog x={6} y={84} radius={22} teeth={13} fill={shade(accent, 0.15)} />
    <Cloud x={12} y={22} size={0.9} fill="#fff8" />
    <path d="M0 78H18V70H26V78H40V66L46 60 52 66V78H74V72H88V78H160V90H0Z" fill={shade(main, -0.2)} />
    <path d="M30 70V58M78 72V62" stroke={shade(main, -0.2)} strokeWidth="3" />
    <path d="M24 34Q36 14 74 14 112 14 124 34 112 54 74 54 36 54 24 34Z" fill={main} />
    <Line d="M24 34Q38 22 74 22 110 22 124 34" stroke={shade(accent, 0.35)} strokeWidth="1.300" />
    <Line d="M30 44Q46 52 74 52 102 52 118 44" stroke={shade(main, -0.4)} strokeWidth="1" />
    <Line
      d={[46, 60, 74, 88, 102].map((x) => `M${x} 15Q${x + (x - 74) * 0.25} 34 ${x} 53`).join('')}
      stroke={shade(main, -0.35)}
      strokeWidth="0.900"
    />
    <path d="M28 34 12 22 14 34 12 46Z" fill={accent} />
    <path d="M56 54 58 61M92 54 90 61M74 54V61" stroke={shade(main, -0.5)} strokeWidth="0.800" />
    <path d="M52 61H96L90 70H58Z" fill={shade(accent, -0.3)} />
    <g fill="#ffe9a8">{circles([60, 65, 1.8], [68, 65, 1.8], [76, 65, 1.8], [84, 65, 1.8])}</g>
  </>
)

const castle: Scene = ({ ground, accent, main, id }) => {
  // Wall and towers share this tone so that they merge into one silhouette; the hill and the bare
  // trees are derived from it.
  const dark = shade(main, -0.55)
  // Inside this scene the name hides the module's own `tower` scene. The wall always reaches down
  // to y 72, so only its top is given. The roof overhangs by 2 on both sides and rises 1.5 times
  // the width: for 70, 28, 12 the wall is 44 high and the roof runs from 68 to 84 with its tip at
  // 76,10.
  const tower = (x: number, top: number, width: number) => (
    <g key={x} fill={dark}>
      <rect x={x} y={top} width={width} height={72 - top} />
      <polygon points={points([x - 2, top], [x + width / 2, top - width * 1.5], [x + width + 2, top])} />
    </g>
  )
  // The lit windows are placed by hand on the second and fourth towers and must be painted after
  // them. The wall's foot and the gate also end at y 72, the level built into the helper.
  return (
    <>
      <Ground id={id} color={ground} from={shade(ground, -0.25)} to={shade(ground, 0.22)} />
      <circle cx="92" cy="32" r="23" fill={shade(accent, 0.25)} />
      <circle cx="92" cy="32" r="29" fill={accent} opacity="0.16" />
      <path d="M20 90Q48 62 78 62 112 62 146 90Z" fill={shade(dark, -0.25)} />
      {tower(56, 36, 9)}
      {tower(70, 28, 12)}
      {tower(88, 40, 8)}
      {tower(100, 32, 10)}
      <path d="M56 50H60V47H64V50H68V47H72V50H100V47H104V50H110V72H56Z" fill={dark} />
      <rect x="74" y="35" width="4" height="7" rx="2" fill="#ffc95c" />
      <rect x="103" y="40" width="3.600" height="6" rx="1.800" fill="#ffc95c" />
      <path d="M78 72V63Q82 58 86 63V72Z" fill="#0a0812" />
      <path
        d="M116 20Q120 14 124 19L126 16 128 19Q132 14 136 20 131 19 129 23 126 21 123 23 121 19 116 20Z"
        fill="#0d0a18"
      />
      <path
        d="M18 90V54M18 66 8 56M18 60 27 50M18 72 28 64M148 90V60M148 70 156 62M148 74 140 66"
        stroke={shade(dark, -0.35)}
        strokeWidth="1.500"
      />
    </>
  )
}

const village: Scene = ({ ground, accent, main, id }) => {
  // The local origin is the middle of the doorstep, so x and y say where the house stands and size
  // makes it grow upwards from there. The translate must precede the scale, otherwise the position
  // would be scaled as well. With 46, 64 and 1.1 the wall spans x 37.2 to 54.8 and the ridge is at
  // 64 - 23.1 = 40.9.
  const house = (x: number, y: number, size: number, roof: string) => (
    <g key={x} transform={`translate(${x} ${y}) scale(${size})`}>
      <rect x="-8" y="-12" width="16" height="12" fill="#fff6e2" />
      <path d="M-10.500-11.500 0-21 10.500-11.500Z" fill={roof} />
      <rect x="-2" y="-7" width="4" height="7" rx="1" fill={shade(roof, -0.4)} />
      <rect x="4" y="-9" width="2.600" height="2.600" fill={shade(accent, 0.5)} />
      <rect x="-6.600" y="-9" width="2.600" height="2.600" fill={shade(accent, 0.5)} />
    </g>
  )
  // Here y is the foot of the trunk. The crown's lower edge lies at y - 7 + 0.3r, below the
  // trunk's end at y - 8, so the two stay joined at any radius. For y 67 and r 7 the crown ends at
  // 62.1 and the trunk reaches up to 59.
  const tree = (x: number, y: number, r: number) => (
    <g key={x}>
      <path d={`M${x} ${y}v-8`} stroke="#7a5638" strokeWidth="1.800" />
      <circle cx={x} cy={y - 7 - r * 0.7} r={r} fill={shade(main, -0.15)} />
      <circle cx={x - r * 0.3} cy={y - 8 - r} r={r * 0.45} fill={shade(main, 0.2)} />
    </g>
  )
  // Three hills go from far to near, and houses and trees follow the hill they stand on and
  // precede the next. An item moved to another hill therefore has to move in this list too, and
  // the smaller size of the far house keeps the sense of distance.
  return (
    <>
      <Ground id={id} color={ground} from={ground} />
      <circle cx="30" cy="22" r="9" fill="#ffd76b" />
      <Cloud x={94} y={18} fill="#fff" />
      <path d="M0 56Q40 34 86 50T160 42V90H0Z" fill={shade(main, 0.4)} />
      {house(112, 52, 0.8, accent)}
      {tree(134, 52, 5)}
      <path d="M0 68Q60 46 160 64V90H0Z" fill={shade(main, 0.15)} />
      {house(46, 64, 1.1, accent)}
      {house(72, 62, 0.95, shade(accent, -0.3))}
      {tree(26, 67, 7)}
      {tree(94, 62, 6)}
      <path d="M0 84Q80 66 160 80V90H0Z" fill={main} />
      <path d="M56 66Q70 74 60 90H76Q80 74 60 66Z" fill="#f3dfb4" />
      {tree(130, 82, 9)}
    </>
  )
}

/**
 * Rays, disc and tiers are stacked in that order. Each tier is centred on x 80 (56 + 48 / 2, 62 +
 * 36 / 2 and so on) and runs down to y 90, with the narrower, taller ones painted in front. The
 * grooves number floor(width / 5), so 9, 7, 5 and 3.
 */
const tower: Scene = ({ ground, accent, main }) => (
  <>
    <rect width={WIDTH} height={HEIGHT} fill={ground} />
    {times(17, (n) => {
      // Runs from pi to two pi, which is the upper half of the circle because y grows downwards; n
      // = 8 points straight up. Seventeen rays are needed to have one at both ends of sixteen
      // steps.
      const angle = Math.PI + (n / 16) * Math.PI
      // A radius of 140 puts the outer corners beyond the frame, whose upper corners are about 110
      // away from 80,76. The turn of 0.045 to either side makes a ray 0.09 wide against a spacing
      // of about 0.196, so the ground shows in between.
      const at = (turn: number) => `${80 + 140 * Math.cos(angle + turn)},${76 + 140 * Math.sin(angle + turn)}`
      return (
        <polygon
          key={n}
          points={`80,76 ${at(-0.045)} ${at(0.045)}`}
          fill={n % 2 ? accent : main}
          opacity={n % 2 ? 0.85 : 0.6}
        />
      )
    })}
    <circle cx="80" cy="76" r="30" fill={shade(accent, 0.25)} />
    {[
      [56, 52, 48],
      [62, 36, 36],
      [67, 22, 26],
      [72, 12, 16],
    ].map(([x, y, width], n) => (
      <g key={x} fill={shade(ground, 0.08 + n * 0.05)} stroke={accent}>
        <rect x={x} y={y} width={width} height={90 - y!} strokeWidth="0.800" />
        {times(Math.floor(width! / 5), (column) => (
          <path
            key={column}
            d={`M${x! + 3.5 + column * 5} ${y! + 3}V90`}
            strokeWidth="0.600"
            opacity="0.65"
          />
        ))}
      </g>
    ))}
    <path d="M76 12 80-2 84 12Z" fill={accent} />
    <path d="M0 84H160M0 87H160" stroke={accent} strokeWidth="1" />
  </>
)

/** A block that stands on a diamond: left, right and top. */
const Block = ({ x, y, w, h, fill }: { x: number; y: number; w: number; h: number; fill: string }) => (
  <g transform={`translate(${x} ${y})`}>
    <path d={`M0 0V${-h}L${-w} ${-w / 2 - h}v${h}Z`} fill={shade(fill, -0.12)} />
    <path d={`M0 0V${-h}L${w} ${-w / 2 - h}v${h}Z`} fill={shade(fill, -0.35)} />
    <path d={`M0 ${-h}L${w} ${-w / 2 - h} 0 ${-w - h} ${-w} ${-w / 2 - h}Z`} fill={shade(fill, 0.25)} />
  </g>
)

/**
 * A Block's x and y mark its nearest bottom corner; w is the reach to either side and h the
 * height. After the base plate the four buildings are sorted by y (44, 54, 56, 73), since nearer
 * ones must cover those behind. The window paths slope 4 by 2 and 5 by 2.5, the same one-in-two
 * slope as the left face of a block, and sit on the buildings at 106,56 and 80,73; they need new
 * coordinates if those move.
 */
const isocity: Scene = ({ ground, accent, main, id }) => (
  <>
    <Ground id={id} color={ground} />
    <Block x={80} y={86} w={62} h={5} fill={shade(main, 0.35)} />
    <Block x={80} y={44} w={13} h={22} fill={main} />
    <Block x={54} y={54} w={11} h={14} fill={accent} />
    <Block x={106} y={56} w={12} h={28} fill={shade(accent, 0.3)} />
    <Block x={80} y={73} w={13} h={18} fill={shade(main, -0.15)} />
    <path d={times(4, (n) => `M97 ${47 - n * 6}l4 2v-3l-4-2Z`).join('')} fill="#fff9" />
    <path d={times(2, (n) => `M70 ${65 - n * 6}l5 2.500v-3.500l-5-2.500Z`).join('')} fill="#ffe9a8" />
    <Block x={118} y={68} w={2} h={5} fill="#8a5c3c" />
    <Block x={118} y={64} w={6} h={8} fill="#5fae57" />
    <Block x={38} y={60} w={5} h={7} fill="#5fae57" />
  </>
)

const platformer: Scene = ({ ground, accent, main, random }) => {
  // The strokes form a bevel, dark at the bottom and right, light at the top and left. The dark
  // one is 2 wide and centred at 7, so it covers 6 to 8 and stays within the brick.
  const brick = (x: number, y: number, fill: string) => (
    <g key={`${x}.${y}`}>
      <rect x={x} y={y} width="8" height="8" fill={fill} />
      <path d={`M${x} ${y + 7}h8M${x + 7} ${y}v8`} stroke="#0004" strokeWidth="2" />
      <path d={`M${x} ${y + 1}h7M${x + 1} ${y}v7`} stroke="#fff5" strokeWidth="1" />
    </g>
  )
  // One character per pixel, with a dot for an empty one. Eight rows drawn at 2 units each make
  // 16, so from y 60 the feet land on the grass at 76; adding a row would sink them unless the
  // translate changes too.
  const sprite = [
    '...vv...',
    '..vvvv..',
    '..vkvk..',
    '..vvvv..',
    '.pyppyp.',
    '.p.pp.p.',
    '..pppp..',
    '..k..k..',
  ]
  // Each letter used in the sprite needs an entry. The type accepts any string key, so the
  // compiler won't report a missing one, and the pixel would be painted in SVG's default black.
  const inks: Record<string, string> = { v: '#8fe3d0', k: '#1d2440', p: '#7a4fd0', y: '#ffd447' }
  // Grass is painted over the bricks: a strip 6 high stops at their top edge, y 82, and one 8 high
  // hangs 2 over it, chosen by one random number per tile. Sprite pixels are 2.05 wide on a grid
  // of 2, an overlap that hides hairline gaps between neighbours.
  return (
    <>
      <rect width={WIDTH} height={HEIGHT} fill={ground} />
      <path d="M16 12h8v-4h12v4h8v8h-28ZM104 18h8v-4h12v4h8v8h-28Z" fill="#fff" />
      <path
        d="M0 74V58H12V50H24V42H36V50H48V58H60V74ZM92 74V62H104V54H120V62H132V74Z"
        fill={shade(main, 0.35)}
      />
      {times(20, (n) => brick(n * 8, 82, '#a8683a'))}
      {times(20, (n) => (
        <rect key={n} x={n * 8} y="76" width="8" height={6 + (random() > 0.5 ? 2 : 0)} fill={main} />
      ))}
      {[56, 64, 72].map((x) => brick(x, 44, '#c9803f'))}
      {brick(96, 34, accent)}
      <path d="M60 34h6v8h-6ZM68 34h6v8h-6ZM116 60h6v8h-6ZM126 60h6v8h-6Z" fill={accent} />
      <path d="M62 36h2v4h-2ZM70 36h2v4h-2ZM118 62h2v4h-2ZM128 62h2v4h-2Z" fill={shade(accent, 0.6)} />
      <g transform="translate(28 60)">
        {sprite.flatMap((row, y) =>
          [...row].map(
            (ink, x) =>
              ink !== '.' && (
                <rect key={`${x}.${y}`} x={x * 2} y={y * 2} width="2.050" height="2.050" fill={inks[ink]} />
              ),
          ),
        )}
      </g>
      <path d="M146 76V44H148V76Z" fill="#5b6478" />
      <path d="M148 44H158V48H154V52H148Z" fill="#e04f6a" />
    </>
  )
}

export const PLACES = { skyline, dreamscape, airship, castle, village, tower, isocity, platformer }
