/*
 * Lists presets whose look comes from a trim, a repeater or a modifier as much as from the
 * outline, and some plain dividers and marks. Values within an entry depend on each other. The
 * progress bar is 400 wide around the middle, so its anchorX of -200 is its left edge and must
 * follow the width. The ring segment rests at an end of 75 with an offset of -90, which trimAt
 * turns into the shares 0.25 to 1; its last keyframe has to be 75 as well. The concentric rings
 * fade out again by second 2 if their suggested keyframes are used.
 */
import { bothScales, drawnIn, keys, motion, shapesOf, solid, stroke, trim } from './build'
import { circle, drawn, rectangle } from './kinds'

/**
 * Most details of an entry are optional here: without a fill it gets the type none, and without
 * defaultProps it lies as PLACED says. What an entry does give in defaultProps replaces single
 * properties, so the wave divider has an opacity of 80 and a blend mode but still a scale of 100.
 * Callouts such as the bracket pair name their category themselves, which overrides the one bound
 * here.
 */
const complete = shapesOf('decoration')

/**
 * Used for scaleX and scaleY alike, so that both swing together and the circle isn't squeezed.
 * Both motions hold this very object, since motion puts its params in without a copy: a change
 * made through one of them would show in the other, and in later uses of the preset.
 * shapePresetProps doesn't clone it either, as suggested expressions aren't among the properties
 * it returns.
 */
const BEATING = { amplitude: 5, frequency: 2, decay: 0.5 }

/** Meters, dividers and shapes that get their look from repeating or bending. */
export const ORNAMENTS = [
  complete('progress-bar', 'Progress Bar', 'fortschritt balken laden', {
    description: 'Horizontal bar with animated scaleX — percentage visualization, loading bars, skill meters',
    category: 'callout',
    shape: rectangle(400, 12, 6),
    fill: {
      type: 'linear-gradient',
      stops: [
        { offset: 0, color: '#00ffd5' },
        { offset: 1, color: '#3b82f6' },
      ],
      angle: 0,
    },
    stroke: stroke('transparent', 0),
    defaultProps: { anchorX: -200 },
    suggestedKeyframes: {
      scaleX: keys([0, 0, 'out'], [100, 1.2, 'both']),
      opacity: keys([0, 0, 'out'], [100, 0.2, 'lin']),
    },
  }),
  complete('ring-segment', 'Ring Segment', 'ring bogen kreis diagramm', {
    description:
      'Arc/ring segment using trim paths — pie chart slices, radial progress indicators, circular meters',
    shape: circle(80),
    stroke: stroke('#00ffd5', 8, 'round'),
    trimPaths: trim(75, -90),
    suggestedKeyframes: { 'trimPaths.end': keys([0, 0, 'out'], [75, 1, 'both']) },
  }),
  complete('zigzag-line', 'Zigzag Divider', 'zickzack linie trenner', {
    description: 'Zigzag SVG path divider — section breaks, decorative separators, energy accents',
    shape: drawn('M-200,0 L-160,-20 L-120,20 L-80,-20 L-40,20 L0,-20 L40,20 L80,-20 L120,20 L160,-20 L200,0'),
    stroke: stroke('#f59e0b', 3, 'round', 'round'),
    trimPaths: trim(),
    suggestedKeyframes: { 'trimPaths.end': keys([0, 0, 'out'], [100, 0.8, 'both']) },
  }),
  complete('bracket-pair', 'Bracket Pair', 'klammern', {
    description: 'Left/right brackets for framing content — callouts, emphasis, quote framing',
    category: 'callout',
    shape: drawn('M-180,-60 L-200,-60 L-200,60 L-180,60 M180,-60 L200,-60 L200,60 L180,60'),
    stroke: stroke('#ffffff', 2, 'round'),
    trimPaths: trim(),
    suggestedKeyframes: {
      'trimPaths.end': keys([0, 0, 'out'], [100, 0.5, 'both']),
      scaleX: keys([130, 0, 'out'], [100, 0.5, 'both']),
    },
  }),
  complete('wave-divider', 'Wave Divider', 'welle trenner wasser', {
    description: 'Sinusoidal wave — organic dividers, water effects, smooth separators',
    shape: drawn('M-200,0 C-150,-40 -100,40 -50,0 C0,-40 50,40 100,0 C150,-40 200,40 250,0'),
    stroke: stroke('#3b82f6', 3, 'round'),
    trimPaths: trim(),
    defaultProps: { opacity: 80, blendMode: 'screen' },
    suggestedKeyframes: { 'trimPaths.end': keys([0, 0, 'out'], [100, 1, 'both']) },
  }),
  complete('check-mark', 'Animated Checkmark', 'haken häkchen erledigt', {
    description: 'Checkmark with trim path reveal — success states, completion indicators, confirmations',
    shape: drawn('M-30,5 L-10,25 L30,-15'),
    stroke: stroke('#22c55e', 5, 'round', 'round'),
    trimPaths: trim(),
    suggestedKeyframes: { ...drawnIn(0.4), ...bothScales([110, 0.3, 'out'], [100, 0.5, 'both']) },
  }),
  complete('concentric-rings', 'Concentric Rings', 'ringe kreise radar', {
    description: 'Circle outline + repeater — radar/sonar effects, ripple animations, focus rings',
    shape: circle(40),
    stroke: stroke('#00ffd5', 2),
    repeater: {
      copies: 4,
      startOpacity: 100,
      endOpacity: 20,
      transform: { posX: 0, posY: 0, scaleX: 125, scaleY: 125, rotation: 0 },
    },
    defaultProps: { blendMode: 'screen' },
    suggestedKeyframes: {
      ...bothScales([50, 0, 'out'], [100, 0.8, 'out']),
      opacity: keys([0, 0, 'out'], [100, 0.3, 'out'], [0, 2, 'in']),
    },
  }),
  complete('starburst', 'Starburst', 'sonne strahlen stern abzeichen', {
    description: 'Circle with zigzag edges — sun, starburst, badge background',
    shape: circle(60),
    fill: solid('#ffc107'),
    modifiers: [{ type: 'zigZag', params: { ridges: 12, amplitude: 15 } }],
    suggestedExpressions: { rotation: motion('sineWave', { amplitude: 5, frequency: 0.5 }) },
  }),
  complete('spiky-circle', 'Spiky Circle', 'stern zacken stachel', {
    description: 'Puckered circle — spike ball, virus, aggressive accent',
    shape: circle(50),
    fill: solid('#ff4757'),
    modifiers: [{ type: 'puckerBloat', params: { amount: -60 } }],
    suggestedExpressions: { scaleX: motion('pulse', BEATING), scaleY: motion('pulse', BEATING) },
  }),
  complete('bloated-square', 'Bloated Square', 'kissen blume quadrat', {
    description: 'Rounded pillow shape — soft badge, button, organic container',
    shape: rectangle(100, 100),
    fill: solid('#7c4dff'),
    modifiers: [{ type: 'puckerBloat', params: { amount: 40 } }],
  }),
  complete('double-stroke', 'Double Stroke Ring', 'ring doppelt kreis', {
    description: 'Double-ring circle — layered outline effect, emphasis ring',
    shape: circle(50),
    stroke: stroke('#00ffd5', 3, 'round'),
    modifiers: [{ type: 'offsetPath', params: { amount: 8 } }],
    suggestedKeyframes: drawnIn(1, 'both'),
  }),
]
