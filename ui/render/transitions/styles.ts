/*
 * Works out the CSS that a running transition puts on a clip's own layer. For each running side,
 * styleOf gathers phase, normalized parameters and derived strengths into one Moment, and the
 * function that STYLES holds for the kind turns it into style texts. These functions keep no
 * state, so the same clip values give the same style whichever frame is drawn first. When a short
 * clip runs both sides at once, transitionStyle merges the two results.
 */
import { clamp01, rounded } from '@/common/basics'
import { transitionKind } from '@/common/timeline'
import type { TransitionParams, TransitionType } from '@/common/transitions'
import { transitionFilterId } from './filters'
import { normalizeTransitionParams } from './params'
import { beatAt, runningPhases, type TransitionClip, type TransitionPhase, transitionPeak } from './phase'

/** Style texts for a clip's layer; the compositor reads the same texts back. */
interface TransitionStyle {
  opacity?: number
  transform?: string
  clipPath?: string
  filter?: string
}

interface Moment extends TransitionPhase, TransitionParams {
  /** How much of the clip is there: 0 hidden, 1 whole. */
  presence: number
  /**
   * Presence after easing; 0, 0.5 and 1 stay what they are.
   */
  eased: number
  /** Strength of effects that are strongest at the cut. */
  peak: number
  /**
   * Has to equal the id that TransitionOverlay gives its filter element, or the url(#id) in a
   * style points at nothing.
   */
  filterId: string
}

/**
 * Both halves meet at 0.5 and mirror each other: 0.25 gives 4 * 0.25 ** 3 = 0.0625, and 0.75 gives
 * 1 - 0.5 ** 3 / 2 = 0.9375.
 */
const easeInOutCubic = (a: number) => (a < 0.5 ? 4 * a ** 3 : 1 - (-2 * a + 2) ** 3 / 2)

/** 0 leaves the picture, 1 turns it white. */
const whiteWash = (amount: number) =>
  `contrast(${rounded(1 - amount, 3)}) brightness(${rounded(1 + amount, 3)})`

/**
 * Shares are percentages cut off from each edge, in the order of CSS: top, right, bottom, left.
 */
const inset = (top: number, right: number, bottom: number, left: number) =>
  `inset(${[top, right, bottom, left].map((share) => (share ? `${share}%` : '0')).join(' ')})`
const polygon = (...points: [number, number][]) =>
  `polygon(${points.map(([x, y]) => `${x}% ${y}%`).join(', ')})`

/** A slice of a clock's face: the hand uncovers a clip that comes and covers one that goes, always forwards. */
function clockSweep({ side, eased }: Pick<Moment, 'side' | 'eased'>): TransitionStyle {
  // A whole clip gets no path at all, so its layer is not clipped.
  if (eased >= 1) return {}
  // At eased 0.25 a clip that comes shows the first quarter of the face, 0 to 0.25; one that goes
  // keeps the last, 0.75 to 1.
  const from = side === 'in' ? 0 : 1 - eased
  // A step spans at most a sixteenth of a turn. The edges between rim points then stay at least
  // 100 * cos(11.25°), about 98, from the middle, while the corners of the frame are about 71
  // away.
  const steps = Math.ceil(eased * 16)
  const rim = Array.from({ length: steps + 1 }, (_, i): [number, number] => {
    // Angle 0 points straight up and grows clockwise. At eased 0 there are no steps; dividing by 1
    // instead avoids NaN and leaves one rim point, a path without area.
    const angle = 2 * Math.PI * (from + (eased * i) / (steps || 1))
    // Beyond the corners, also between two of its points.
    return [rounded(50 + 100 * Math.sin(angle), 3), rounded(50 - 100 * Math.cos(angle), 3)]
  })
  return { clipPath: polygon([50, 50], ...rim) }
}

function whip({ presence, intensity, direction, side, peak, filterId }: Moment): TransitionStyle {
  const way = direction === 'right' || direction === 'down' ? 1 : -1
  // The two sides get opposite signs so that both clips move the same way: with 'left' one leaves
  // towards minus while the other comes from plus. Intensity counts as at least 0.2, so at 0 a
  // clip that is gone still sits at -1 * 1 * 0.2 * 60 = -12%.
  const travel = (side === 'out' ? way : -way) * (1 - presence) ** 2 * Math.max(0.2, intensity) * 60
  const axis = direction === 'up' || direction === 'down' ? 'translateY' : 'translateX'
  return {
    transform: `${axis}(${rounded(travel, 2)}%)`,
    ...(peak > 0.001 && { filter: `url(#${filterId})` }),
  }
}

function zoomPunch({ presence, intensity, side }: Moment): TransitionStyle {
  // The cube lets a clip that comes settle sooner than the square lets the other swell. The blur
  // ends at a force of 0.05, which is a presence of about 0.63 coming in and 0.78 going out.
  const force = (1 - presence) ** (side === 'in' ? 3 : 2)
  const scale = 1 + (side === 'in' ? 0.3 : 0.18) * intensity * force
  return {
    transform: `scale(${rounded(scale, 4)})`,
    ...(force > 0.05 && { filter: `blur(${rounded(2.5 * intensity * force, 2)}px)` }),
  }
}

function shake({ u, peak, transition }: Moment): TransitionStyle {
  // u runs from 0 to 1 over both clips, so this is the time since the first half began, and the
  // beats count on across the cut. With 0.3 seconds the cut lies at 0.3, beat 9. A missing or zero
  // duration counts as 0.3.
  const beat = beatAt(u * 2 * (Number(transition?.duration) || 0.3))
  // Sine and cosine of the beat stand in for chance: the offsets jump from beat to beat, yet a
  // frame drawn again lands in the same place.
  const x = rounded(Math.sin(12.9898 * beat) * 3.2 * peak, 2)
  const y = rounded(Math.cos(78.233 * beat) * 2.4 * peak, 2)
  const turn = rounded(Math.sin(4.1414 * beat) * 1.2 * peak, 2)
  return {
    transform: `translate(${x}%, ${y}%) rotate(${turn}deg) scale(${rounded(1 + 0.06 * peak, 4)})`,
  }
}

function burn({ transition, peak }: Moment): TransitionStyle {
  // Peak includes the intensity and can pass 1. An intensity of 2 gives 2 at the cut, held to 1.5
  // here, so the brightness of a light leak ends at 1 + 0.6 * 1.5 = 1.9.
  const f = Math.min(1.5, peak)
  if (f <= 0.001) return {}
  const by = (amount: number) => rounded(1 + amount * f, 3)
  return transitionKind(transition) === 'film-burn'
    ? {
        filter: `contrast(${by(0.25)}) saturate(${by(0.9)}) sepia(${rounded(0.35 * f, 3)}) brightness(${by(0.45)})`,
      }
    : { filter: `brightness(${by(0.6)}) saturate(${by(0.4)})` }
}

function flashGlow({ presence, intensity }: Moment): TransitionStyle {
  // Strongest where the clip is about to vanish or has just come: presence 0 at intensity 1 gives
  // a brightness of 1.5.
  const light = (1 - presence) ** 1.5 * intensity
  return light > 0.001 ? { filter: `brightness(${rounded(1 + 0.5 * light, 3)})` } : {}
}

type StyleOf = (moment: Moment) => TransitionStyle

const fade: StyleOf = ({ eased }) => ({ opacity: eased })
/**
 * Way 1 puts an absent clip a full width to the right, -1 to the left.
 */
const moveX =
  (way: number): StyleOf =>
  ({ eased }) => ({ transform: `translateX(${way * (1 - eased) * 100}%)` })
const moveY =
  (way: number): StyleOf =>
  ({ eased }) => ({ transform: `translateY(${way * (1 - eased) * 100}%)` })
/**
 * A percentage radius refers to the frame's diagonal divided by the square root of 2, so the
 * corners lie at about 70.7%; 75 uncovers them in any aspect ratio.
 */
const iris: StyleOf = ({ eased }) => ({ clipPath: `circle(${75 * eased}% at 50% 50%)` })
const blur: StyleOf = ({ eased }) => ({ opacity: eased, filter: `blur(${(1 - eased) * 15}px)` })
const dipBlack: StyleOf = ({ eased }) => ({ filter: `brightness(${rounded(eased, 3)})` })
const whiteFlash: StyleOf = ({ presence }) => ({ filter: whiteWash((1 - presence) ** 1.5) })
const glitch: StyleOf = ({ eased }) => ({
  opacity: eased,
  ...(eased < 0.8 && { filter: `hue-rotate(${(1 - eased) * 90}deg)` }),
})

/**
 * The satisfies clause at the end demands an entry for each TransitionType and still allows
 * further names. Several names may share one function.
 */
const STYLES: Readonly<Record<string, StyleOf>> = {
  fade,
  'wipe-left': ({ eased }) => ({ clipPath: inset(0, (1 - eased) * 100, 0, 0) }),
  'wipe-right': ({ eased }) => ({ clipPath: inset(0, 0, 0, (1 - eased) * 100) }),
  'wipe-up': ({ eased }) => ({ clipPath: inset(0, 0, (1 - eased) * 100, 0) }),
  'wipe-down': ({ eased }) => ({ clipPath: inset((1 - eased) * 100, 0, 0, 0) }),
  'zoom-in': ({ eased }) => ({ transform: `scale(${0.5 + 0.5 * eased})`, opacity: eased }),
  'zoom-out': ({ eased }) => ({ transform: `scale(${1.5 - 0.5 * eased})`, opacity: eased }),
  'slide-left': moveX(1),
  'push-left': moveX(1),
  'slide-right': moveX(-1),
  'push-right': moveX(-1),
  'slide-up': moveY(-1),
  'slide-down': moveY(1),
  rotate: ({ eased }) => ({ transform: `rotate(${(1 - eased) * 90}deg)`, opacity: eased }),
  flip: ({ eased }) => ({
    transform: `perspective(1000px) rotateY(${(1 - eased) * 90}deg)`,
    opacity: eased,
  }),
  iris,
  'iris-wipe': iris,
  'iris-diamond': ({ eased }) => {
    const reach = 50 * eased
    return { clipPath: polygon([50, 50 - reach], [50 + reach, 50], [50, 50 + reach], [50 - reach, 50]) }
  },
  clock: clockSweep,
  'clock-wipe': clockSweep,
  'zoom-blur': ({ eased }) => ({
    transform: `scale(${0.5 + 0.5 * eased})`,
    opacity: eased,
    filter: `blur(${(1 - eased) * 10}px)`,
  }),
  'zoom-rotate': ({ eased }) => ({
    transform: `scale(${0.5 + 0.5 * eased}) rotate(${(1 - eased) * 180}deg)`,
    opacity: eased,
  }),
  'blur-in': blur,
  'blur-out': blur,
  crossfade: fade,
  dissolve: fade,
  'dip-black': dipBlack,
  fadeblack: dipBlack,
  'dip-white': ({ eased }) => ({ filter: whiteWash(1 - eased) }),
  'flash-white': whiteFlash,
  'white-flash': whiteFlash,
  // Presence falls into quarters: white, clear, white, clear. The minimum keeps a presence of 1 in
  // the last quarter; as step 4 it would be even and leave the whole clip white.
  strobe: ({ presence }) => (Math.min(3, Math.floor(4 * presence)) % 2 === 0 ? { filter: whiteWash(1) } : {}),
  'zoom-white': ({ eased }) => ({
    filter: whiteWash(1 - eased),
    transform: `scale(${rounded(1 - 0.15 * (1 - eased), 4)})`,
  }),
  // Brightness falls from 4 at eased 0 to 1 at 0.3, so dropping the filter there makes no jump.
  flash: ({ eased }) => ({
    opacity: eased,
    ...(eased < 0.3 && { filter: `brightness(${1 + (1 - eased / 0.3) * 3})` }),
  }),
  'glitch-1': glitch,
  'glitch-2': glitch,
  digital: glitch,
  'light-leak': burn,
  'film-burn': burn,
  'color-flash': flashGlow,
  'flash-flicker': flashGlow,
  'whip-pan': whip,
  'motion-blur': whip,
  'zoom-punch': zoomPunch,
  'rgb-split': ({ u, peak, filterId }) =>
    peak > 0.001
      ? {
          filter: `url(#${filterId})`,
          transform: `translateX(${rounded(Math.sin(40 * u) * 1.2 * peak, 2)}%)`,
        }
      : {},
  shake,
} satisfies Record<TransitionType, StyleOf> & Record<string, StyleOf>

function styleOf(clip: TransitionClip, phase: TransitionPhase): TransitionStyle {
  const params = normalizeTransitionParams(phase.transition)
  // Progress runs forwards on both sides, but a clip that goes has less of itself left: tp 0.8 is
  // a presence of 0.2.
  const presence = clamp01(phase.side === 'in' ? phase.tp : 1 - phase.tp)
  const kind = transitionKind(phase.transition)
  // Asking for own keys keeps a kind such as 'constructor' from finding something inherited; kinds
  // without an entry fade.
  return (Object.hasOwn(STYLES, kind) ? STYLES[kind]! : fade)({
    ...phase,
    ...params,
    presence,
    eased: easeInOutCubic(presence),
    peak: transitionPeak(phase.u) * params.intensity,
    filterId: transitionFilterId(clip),
  })
}

/** How the running transitions change a clip's own layer; empty outside of them. */
export function transitionStyle(clip: TransitionClip): TransitionStyle {
  // The incoming side comes first when both run, as runningPhases lists it first.
  const [first = {}, second] = runningPhases(clip).map((phase) => styleOf(clip, phase))
  if (!second) return first
  // Where both sides set a property that is not combined below, such as clipPath, the incoming
  // side wins.
  const both = { ...second, ...first }
  // Compared with undefined because 0 is a real opacity. Sides at 0.5 and 0.4 give 0.2.
  if (first.opacity !== undefined && second.opacity !== undefined)
    both.opacity = first.opacity * second.opacity
  // CSS applies the list from right to left, so the outgoing transform acts inside the incoming
  // one.
  if (first.transform && second.transform) both.transform = `${first.transform} ${second.transform}`
  if (first.filter && second.filter) both.filter = `${first.filter} ${second.filter}`
  return both
}
