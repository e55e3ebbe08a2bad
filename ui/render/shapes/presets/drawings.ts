/*
 * Lists presets whose outlines are path data, written out here or made by the functions in paths,
 * with coordinates around 0,0. Those that are drawn in hold a whole trim as their resting state,
 * and drawnIn moves its end from 0 to 100. That trim has no mode, so piecesOf reveals subpaths one
 * after another, in the order they are written. The arrow's shaft is 140 long and its head about
 * 85, so the head begins at 62 percent; the corner frame has eight equal lines, so its two upper
 * corners are complete at 50. Reordering the M parts changes the animation.
 */
import { bothScales, drawnIn, keys, linear, motion, shapesOf, solid, stroke, trim } from './build'
import { drawn } from './kinds'
import { gearPathData, spiralPath, wavePath } from './paths'

/**
 * Binds the category for this list. An entry that names its own, as the arrow does with callout,
 * wins, because shapesOf spreads the entry after it. An entry without a fill gets the type none,
 * for which fillPaint returns null, so open lines such as the spiral aren't filled.
 */
const complete = shapesOf('decoration')

/**
 * Grows from nothing past the full size and settles: 0 at the start, 110 percent at 0.3 seconds,
 * 100 at 0.45. The last value has to be 100, the scale in PLACED, or the shape would come to rest
 * at another size than it has without keyframes.
 */
const POPPING = bothScales([0, 0, 'out'], [110, 0.3, 'out'], [100, 0.45, 'both'])

/** Shapes with an outline of their own. */
export const DRAWN_SHAPES = [
  complete('waveform', 'Waveform', 'welle schwingung ton', {
    description: 'Animated sine wave — audio visualizer, energy, rhythm',
    shape: drawn(wavePath()),
    stroke: stroke('#00ffd5', 3, 'round', 'round'),
    trimPaths: trim(),
    suggestedKeyframes: drawnIn(0.8),
    suggestedExpressions: { posY: motion('sineWave', { amplitude: 10, frequency: 0.5, phase: 0 }) },
  }),
  complete('spiral', 'Spiral', 'spirale schnecke', {
    description: 'Archimedean spiral — hypnotic, loading, cosmic',
    shape: drawn(spiralPath()),
    stroke: stroke('#ff6b6b', 2.5, 'round'),
    trimPaths: trim(),
    suggestedKeyframes: { ...drawnIn(1.5, 'both'), rotation: keys([0, 0, 'lin'], [360, 3, 'lin']) },
  }),
  complete('arrow', 'Arrow', 'pfeil richtung', {
    description: 'Directional arrow — pointing, CTA, navigation',
    category: 'callout',
    shape: drawn('M-80,0 L60,0 M30,-30 L60,0 L30,30'),
    stroke: stroke('#ffffff', 4, 'round', 'round'),
    trimPaths: trim(),
    suggestedKeyframes: drawnIn(0.4),
  }),
  complete('speech-bubble', 'Speech Bubble', 'sprechblase dialog', {
    description: 'Rounded speech bubble with tail — dialog, comments, reactions',
    category: 'callout',
    shape: drawn(
      'M-120,-60 Q-120,-80 -100,-80 L100,-80 Q120,-80 120,-60 L120,30 Q120,50 100,50 L10,50 L-20,80 L-10,50 L-100,50 Q-120,50 -120,30 Z',
    ),
    fill: solid('#ffffff', 95),
    stroke: stroke('#333333', 2, undefined, 'round'),
    suggestedKeyframes: bothScales([0, 0, 'out'], [110, 0.25, 'out'], [100, 0.4, 'both']),
  }),
  complete('heart', 'Heart', 'herz liebe', {
    description: 'Heart shape — love, reactions, like animations',
    shape: drawn(
      'M0,30 C0,30 -60,-20 -60,-50 C-60,-80 -20,-80 0,-50 C20,-80 60,-80 60,-50 C60,-20 0,30 0,30 Z',
    ),
    fill: solid('#ff4757'),
    suggestedExpressions: {
      scaleX: motion('pulse', { amplitude: 10, frequency: 1.5, sharpness: 3 }),
      scaleY: motion('pulse', { amplitude: 10, frequency: 1.5, sharpness: 3 }),
    },
  }),
  complete('gear', 'Gear', 'zahnrad einstellungen technik', {
    description: 'Cog/gear shape — settings, tech, mechanical',
    shape: drawn(gearPathData()),
    fill: solid('#94a3b8'),
    stroke: stroke('#64748b', 2),
    suggestedExpressions: { rotation: motion('sineWave', { amplitude: 180, frequency: 0.15, phase: 0 }) },
  }),
  complete('cross', 'Cross / Plus', 'kreuz plus', {
    description: 'Plus/cross shape — medical, add button, UI elements',
    category: 'basic',
    shape: drawn(
      'M-15,-50 L15,-50 L15,-15 L50,-15 L50,15 L15,15 L15,50 L-15,50 L-15,15 L-50,15 L-50,-15 L-15,-15 Z',
    ),
    fill: solid('#10b981'),
  }),
  complete('diamond', 'Diamond', 'raute karo', {
    description: 'Rotated square / diamond — decorative, bullet point, accent',
    category: 'basic',
    shape: drawn('M0,-60 L60,0 L0,60 L-60,0 Z'),
    fill: linear(135, [0, '#f093fb'], [1, '#f5576c']),
    suggestedKeyframes: POPPING,
  }),
  complete('frame-corners', 'Corner Frame', 'ecken rahmen', {
    description: 'Animated corner brackets — elegant framing device',
    category: 'frame',
    shape: drawn(
      'M-200,-200 L-200,-150 M-200,-200 L-150,-200 M200,-200 L200,-150 M200,-200 L150,-200 M-200,200 L-200,150 M-200,200 L-150,200 M200,200 L200,150 M200,200 L150,200',
    ),
    stroke: stroke('#ffffff', 3, 'round'),
    trimPaths: trim(),
    suggestedKeyframes: { ...drawnIn(0.6), ...bothScales([120, 0, 'out'], [100, 0.6, 'both']) },
  }),
]
