/*
 * Three figures are drawn as SVG from a palette of ground, accent and main, each on a full
 * backdrop of 160 by 90, and TOYS offers them by name. Parts are painted from back to front, so
 * limbs, ears and back plates come before the body that hides their inner ends. None of them asks
 * for random numbers, so equal colours give equal pictures.
 */
import { shadeColor as shade } from '../color'
import { Cloud, Ground, Line } from '../parts'
import { HEIGHT, type Scene, times, WIDTH } from '../types'

/**
 * The rays are twelve triangles from 80,58, one every 0.524 radians, a twelfth of a turn. Each is
 * 0.26 wide, so rays and gaps are about equal; the first reaches from 230,58 to about 225,97.
 * Their length of 150 passes the farthest corner, some 99 away, so no outer edge shows. The arm is
 * one path drawn twice, 6 wide and then 3 wide in main, which leaves a rim of 1.5 on both sides.
 */
const mascot: Scene = ({ ground, accent, main }) => (
  <>
    <rect width={WIDTH} height={HEIGHT} fill={ground} />
    {times(12, (n) => (
      <polygon
        key={n}
        points={`80,58 ${80 + 150 * Math.cos(n * 0.524)},${58 + 150 * Math.sin(n * 0.524)} ${80 + 150 * Math.cos(n * 0.524 + 0.26)},${58 + 150 * Math.sin(n * 0.524 + 0.26)}`}
        fill="#fff"
        opacity="0.28"
      />
    ))}
    <ellipse cx="80" cy="84" rx="34" ry="5" fill="#000" opacity="0.18" />
    <g stroke="#1d1b26" strokeWidth="2" strokeLinejoin="round">
      <path d="M62 38Q46 12 52 4 66 2 73 32Z" fill={main} />
      <path d="M98 38Q114 12 108 4 94 2 87 32Z" fill={main} />
      <path d="M60 30Q54 14 56 9 63 10 68 30Z" fill={accent} stroke="none" />
      <path d="M100 30Q106 14 104 9 97 10 92 30Z" fill={accent} stroke="none" />
      <ellipse cx="66" cy="83" rx="9" ry="5" fill={shade(main, -0.2)} />
      <ellipse cx="94" cy="83" rx="9" ry="5" fill={shade(main, -0.2)} />
      <Line d="M50 58Q38 52 36 42" strokeWidth="6" />
      <Line d="M50 58Q38 52 36 42" stroke={main} strokeWidth="3" />
      <circle cx="80" cy="56" r="30" fill={main} />
      <ellipse cx="80" cy="68" rx="18" ry="14" fill={shade(main, 0.6)} stroke="none" />
      <ellipse cx="70" cy="46" rx="8" ry="10" fill="#fff" />
      <ellipse cx="90" cy="46" rx="8" ry="10" fill="#fff" />
      <path d="M66 62Q80 78 94 62Q80 66 66 62Z" fill="#8c2434" />
    </g>
    <circle cx="72" cy="48" r="4.400" fill="#1d1b26" />
    <circle cx="88" cy="48" r="4.400" fill="#1d1b26" />
    <circle cx="73.500" cy="46" r="1.500" fill="#fff" />
    <circle cx="89.500" cy="46" r="1.500" fill="#fff" />
    <ellipse cx="80" cy="56" rx="3.500" ry="2.500" fill={accent} />
    <polygon
      points="134,16 138,27 150,27 140.500,34 144,46 134,39 124,46 127.500,34 118,27 130,27"
      fill={accent}
      stroke="#1d1b26"
      strokeWidth="2"
      strokeLinejoin="round"
    />
  </>
)

/**
 * A blade of grass in relative steps, to be put after any M: it curves up by 14, and the second
 * set of numbers, still under the same q, curves back to the start. After M28 80 the tip is at
 * 28,66.
 */
const GRASS = 'q-4-8 0-14 4 6 0 14'

/**
 * All back plates share one triangle around the origin. The rotation, written last, applies first
 * and turns it about that origin before it is moved; swapped, it would swing the plate around the
 * canvas corner. With translate(73 28) rotate(6) the tip at 0,-11 ends near 74,17. The body
 * follows the plates and covers their bases.
 */
const dino: Scene = ({ ground, accent, main, id }) => (
  <>
    <Ground id={id} color={ground} />
    <Cloud x={14} y={20} fill="#fff" />
    <path d="M0 72Q50 58 100 68T160 64V90H0Z" fill={shade(main, 0.45)} />
    <radialGradient id={id('skin')} cx="0.45" cy="0.25" r="0.85">
      <stop offset="0" stopColor={shade(main, 0.45)} />
      <stop offset="0.600" stopColor={main} />
      <stop offset="1" stopColor={shade(main, -0.35)} />
    </radialGradient>
    <ellipse cx="76" cy="81" rx="42" ry="5" fill="#000" opacity="0.2" />
    <g fill={accent} stroke={accent} strokeWidth="2" strokeLinejoin="round">
      <path d="M-6 3 0-11 6 3Z" transform="translate(36 50) rotate(-40)" />
      <path d="M-6 3 0-11 6 3Z" transform="translate(46 37) rotate(-25)" />
      <path d="M-6 3 0-11 6 3Z" transform="translate(59 29) rotate(-10)" />
      <path d="M-6 3 0-11 6 3Z" transform="translate(73 28) rotate(6)" />
      <path d="M-6 3 0-11 6 3Z" transform="translate(86 29) rotate(14)" />
    </g>
    <path
      d="M10 74Q22 70 30 56 42 32 68 32 84 32 92 40L98 22Q102 10 118 10 134 11 136 22 137 30 126 32L112 34Q108 50 100 58V79Q100 82 94 82 88 82 88 79V68H62V79Q62 82 56 82 50 82 50 79V68Q34 76 10 74Z"
      fill={`url(#${id('skin')})`}
    />
    <path d="M60 66Q78 72 94 58 90 48 78 52 64 56 60 66Z" fill={shade(accent, 0.55)} opacity="0.7" />
    <circle cx="116" cy="19" r="5" fill="#fff" />
    <circle cx="117.500" cy="19.500" r="2.900" fill="#1c1a22" />
    <circle cx="118.500" cy="18.300" r="1" fill="#fff" />
    <Line d="M120 28Q128 29 133 24" stroke={shade(main, -0.6)} strokeWidth="1.300" strokeLinecap="round" />
    <circle cx="131" cy="18" r="0.900" fill={shade(main, -0.6)} />
    <ellipse cx="110" cy="27" rx="3.500" ry="2" fill="#ff8a7a" opacity="0.6" />
    <path d={`M28 80${GRASS}M128 76${GRASS}M144 82${GRASS}`} fill={shade(main, -0.15)} />
  </>
)

/**
 * Odd rows of the wall are shifted left by 11, and only they need the eighth brick: it spans 150
 * to 172.5 there, but starts at 161, off the canvas, in even rows. The translucent black sheet has
 * to stay between wall and figure, as it dims what is already painted.
 */
const minifig: Scene = ({ ground, accent, main }) => (
  <>
    <rect width={WIDTH} height={HEIGHT} fill={ground} />
    {times(8, (row) =>
      times(8, (n) => {
        // Neighbours in a row are 2 apart in a list of 5, so they never share a colour. Row 2,
        // brick 3 gives 12 % 5 = 2, the accent. The remainder stays within 0 to 4, which is why
        // the ! holds; a longer list needs another divisor.
        const fill = [ground, main, accent, '#3f9a4a', '#f1f1ee'][(row * 3 + n * 2) % 5]!
        // The studs rise 1.8 above the brick and show over the row above because rows are painted
        // downwards.
        return (
          <g key={`${row}.${n}`} transform={`translate(${n * 23 - (row % 2) * 11} ${row * 11})`}>
            <rect width="22.500" height="10.500" fill={fill} />
            <path d="M0 10H22.500" stroke="#0003" strokeWidth="1.200" />
            <path d="M2-1.800H8V0.400H2ZM13-1.800H19V0.400H13Z" fill={shade(fill, 0.2)} />
          </g>
        )
      }),
    )}
    <rect width={WIDTH} height={HEIGHT} fill="#000" opacity="0.25" />
    <g stroke="#0002" strokeWidth="0.600">
      <rect x="74" y="8" width="12" height="5" rx="1" fill="#ffd02e" />
      <rect x="67" y="12" width="26" height="22" rx="6" fill="#ffd02e" />
      <path d="M62 38H98L102 64H58Z" fill={main} />
      <path d="M62 39 50 46 46 60 53 62 58 50M98 39 110 46 114 60 107 62 102 50" fill={shade(main, -0.15)} />
      <circle cx="48" cy="64" r="4.500" fill="#ffd02e" />
      <circle cx="112" cy="64" r="4.500" fill="#ffd02e" />
      <rect x="58" y="64" width="44" height="6" fill="#2c3e6b" />
      <path d="M58 70H79V90H56V84L58 82ZM81 70H102V82L104 84V90H81Z" fill="#35508c" />
    </g>
    <circle cx="75" cy="21" r="1.900" fill="#1b1b1b" />
    <circle cx="85" cy="21" r="1.900" fill="#1b1b1b" />
    <Line d="M73 26Q80 32 87 26" stroke="#1b1b1b" strokeWidth="1.300" strokeLinecap="round" />
    <path d="M72 44H88V56H72Z" fill="#fff" opacity="0.9" />
    <path d="M80 45.500 82 49.500H86L83 52 84 56 80 53.500 76 56 77 52 74 49.500H78Z" fill={accent} />
  </>
)

export const TOYS = { mascot, dino, minifig }
