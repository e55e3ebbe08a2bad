/*
 * Lists the plain presets: boxes, circles, star, polygons and a line, each with a fill, a stroke
 * or both. Sizes and other values belong together. The rounded rectangle is a pill because its
 * roundness of 30 is half its height of 60. The lower third is 600 wide around the middle, so its
 * anchorX of -300 is its left edge, and a new width needs a new anchor. The circle outline turns
 * from -90 to 270, one full turn, in the same second in which it is drawn in. The rectangle
 * outline has no trim of its own, yet trimAt still asks for trimPaths.end, the name its keyframes
 * use.
 */
import { bothScales, drawnIn, keys, linear, motion, radial, shapesOf, solid, stroke, trim } from './build'
import { circle, rectangle } from './kinds'

/**
 * Entries are basic unless they name another category, as the line does with divider and the
 * particle dot with particle. Colours must be given in the entry: the fill is of type none
 * otherwise, which leaves the two outlines and the callout circle with their strokes alone.
 * Placement is filled in property by property, so the lower third moves to a posY of 350 and keeps
 * a scale of 100, and the gradient circle lowers the opacity to 60 and adds a blend mode. An id
 * should stay unique, since the lists are joined into one without a check.
 */
const complete = shapesOf('basic')

/** Boxes, circles, stars and lines. */
export const SIMPLE_SHAPES = [
  complete('rect-solid', 'Solid Rectangle', 'rechteck gefüllt balken', {
    description: 'Filled rectangle — use for backgrounds, bars, lower thirds',
    shape: rectangle(400, 80),
    fill: solid('#ffffff'),
  }),
  complete('rect-rounded', 'Rounded Rectangle', 'rechteck abgerundet knopf pille', {
    description: 'Rounded rectangle — pills, buttons, badges',
    shape: rectangle(300, 60, 30),
    fill: solid('#ff5722'),
  }),
  complete('rect-outline', 'Rectangle Outline', 'rechteck umriss rahmen', {
    description: 'Stroked rectangle — framing, borders, containers',
    shape: rectangle(500, 300),
    stroke: stroke('#ffffff', 3, 'butt', 'miter'),
    suggestedKeyframes: drawnIn(0.8),
  }),
  complete('circle-solid', 'Solid Circle', 'kreis gefüllt punkt scheibe', {
    description: 'Filled circle — dots, indicators, icons background',
    shape: circle(50),
    fill: solid('#2196f3'),
  }),
  complete('circle-outline', 'Circle Outline', 'kreis umriss ring', {
    description: 'Stroked circle — animated ring, loading indicator',
    shape: circle(60),
    stroke: stroke('#00ffd5', 4, 'round'),
    trimPaths: trim(),
    suggestedKeyframes: {
      ...drawnIn(1, 'both'),
      rotation: keys([-90, 0, 'lin'], [270, 1, 'lin']),
    },
  }),
  complete('star-5', '5-Point Star', 'stern bewertung', {
    description: 'Classic star — ratings, decorations, emphasis',
    shape: {
      shapeType: 'star',
      points: 5,
      outerRadius: 60,
      innerRadius: 25,
      outerRoundness: 0,
      innerRoundness: 0,
    },
    fill: solid('#ffc107'),
  }),
  complete('polygon-hex', 'Hexagon', 'sechseck wabe', {
    description: '6-sided polygon — modern tech aesthetic',
    shape: { shapeType: 'polygon', points: 6, outerRadius: 60 },
    fill: linear(135, [0, '#667eea'], [1, '#764ba2']),
  }),
  complete('triangle', 'Triangle', 'dreieck abspielen', {
    description: 'Play button, arrow, directional indicator',
    shape: { shapeType: 'polygon', points: 3, outerRadius: 50 },
    fill: solid('#ffffff'),
  }),
  complete('line-horizontal', 'Horizontal Line', 'linie strich waagerecht trenner', {
    description: 'Divider, separator, underline — animate with trim paths',
    category: 'divider',
    shape: { shapeType: 'line', startPoint: { x: -200, y: 0 }, endPoint: { x: 200, y: 0 } },
    stroke: stroke('#ffffff', 3, 'round'),
    trimPaths: trim(),
    suggestedKeyframes: drawnIn(0.5),
  }),
  complete('lower-third-bar', 'Lower Third Bar', 'bauchbinde balken name', {
    description: 'Animated bar for name/title placement — animate width with scaleX keyframes',
    category: 'callout',
    shape: rectangle(600, 60, 4),
    fill: linear(90, [0, '#1a1a2e', 95], [1, '#16213e', 90]),
    stroke: stroke('#00ffd5', 2, 'round'),
    defaultProps: { anchorX: -300, posY: 350 },
    suggestedKeyframes: { scaleX: keys([0, 0, 'out'], [105, 0.4, 'out'], [100, 0.55, 'both']) },
  }),
  complete('callout-circle', 'Callout Circle', 'kreis hinweis markierung hervorheben', {
    description: 'Expanding circle for drawing attention to an area',
    category: 'callout',
    shape: circle(40),
    stroke: stroke('#ff5722', 3, 'round'),
    suggestedKeyframes: {
      ...bothScales([0, 0, 'out'], [120, 0.3, 'out'], [100, 0.5, 'both']),
      opacity: keys([0, 0, 'out'], [100, 0.1, 'out']),
    },
  }),
  complete('gradient-circle', 'Gradient Circle', 'kreis farbverlauf schein licht', {
    description: 'Soft gradient circle — background accent, light effect',
    category: 'decoration',
    shape: circle(200),
    fill: radial([0, '#ff6b6b', 80], [0.6, '#ff6b6b', 20], [1, '#ff6b6b', 0]),
    defaultProps: { opacity: 60, blendMode: 'screen' },
    suggestedExpressions: {
      posX: motion('sineWave', { amplitude: 30, frequency: 0.3, phase: 0 }),
      posY: motion('cosineWave', { amplitude: 20, frequency: 0.3, phase: 0 }),
    },
  }),
  complete('particle-dot', 'Particle Dot', 'punkt partikel', {
    description: 'Small dot for particle-like effects — use repeater for many',
    category: 'particle',
    shape: circle(4),
    fill: solid('#ffffff', 80),
    repeater: {
      copies: 20,
      offset: 0,
      transform: {
        posX: 40,
        posY: 0,
        scaleX: 100,
        scaleY: 100,
        rotation: 18,
        startOpacity: 100,
        endOpacity: 20,
      },
    },
    defaultProps: { blendMode: 'screen' },
    suggestedExpressions: { rotation: motion('sineWave', { amplitude: 180, frequency: 0.2, phase: 0 }) },
  }),
]
