/*
 * Describes looks that imitate lenses, light and old film, from darkened edges to burnt frames.
 * Entries are made by two builders that share one group, and two of them name a different category
 * in their options. Parameters come from the general helpers and from shorthands for percentages
 * and pixels, while the centre point and the corner choices are imported so that they match other
 * effects using them. The result is plain description for other code to read; no image is
 * processed here.
 */
import { CORNERS, color, select, slider } from '../parameters'
import { effectsOf, middle, percent, pixels } from '../shaded'

/**
 * The group given here is 'atmosphere'; vignette and grain pass their own category, 'basic' and
 * 'stylize', so moving an entry between categories needs no other builder.
 */
const { drawn, shaded } = effectsOf('atmosphere')

/**
 * Some scales run against intuition, so keep hint and meaning together when editing: a larger
 * grain size makes the grain finer, and a larger filmBurn spread gives more but smaller spots. A
 * lower glow threshold lets darker areas shine too, and as the light reaches past the shape it
 * comes from, glow carries isAround. The default 'top-right' of lightLeak has to be a key of
 * CORNERS, not one of its labels. Spreading middle puts the shared centre parameters between the
 * intensity and the radius of the light rays, so the order in the list is the order written here.
 */
export const filmLookEffects = [
  drawn('vignette', 'Vignette', ['#1f2937', '#374151'], {
    category: 'basic',
    description: 'Dunkelt das Bild zum Rand hin ab',
    tags: ['vignette', 'rand', 'abdunkeln', 'ecken'],
    parameters: [
      percent('amount', 'Stärke', 50, 'Wie dunkel der Rand wird'),
      percent('midpoint', 'Mittelpunkt', 35, 'Wie groß die helle Mitte ist'),
      percent('roundness', 'Rundheit', 50, 'Breitere oder höhere Mitte'),
      percent('feather', 'Weichheit', 100, 'Breite des Übergangs'),
    ],
  }),
  drawn('grain', 'Filmkorn', ['#78716c', '#57534e'], {
    category: 'stylize',
    description: 'Legt bewegtes Korn wie von altem Film über das Bild',
    tags: ['grain', 'korn', 'rauschen', 'film', 'analog'],
    parameters: [
      percent('amount', 'Stärke', 30, 'Wie deutlich das Korn ist'),
      slider('size', 'Feinheit', 50, [0, 100, 1], 'Größere Werte machen das Korn feiner'),
    ],
  }),
  drawn('glow', 'Leuchten', ['#fcd34d', '#fbbf24'], {
    description: 'Lässt helle Stellen in ihre Umgebung strahlen',
    tags: ['glow', 'leuchten', 'schein', 'bloom', 'licht'],
    isAround: true,
    parameters: [
      percent('intensity', 'Intensität', 60, 'Helligkeit des Scheins'),
      pixels('radius', 'Radius', 40, [0, 100], 'Wie weit das Licht strahlt'),
      percent('threshold', 'Schwelle', 60, 'Ab welcher Helligkeit Stellen leuchten'),
    ],
  }),
  shaded('cc-light-rays', 'Lichtstrahlen', ['#fef9c3', '#ca8a04'], {
    description: 'Zieht helle Stellen zu Strahlen um einen Punkt',
    tags: ['light', 'rays', 'strahlen', 'licht', 'sonne'],
    renderFn: 'applyCCLightRays',
    parameters: [
      percent('intensity', 'Intensität', 100, 'Helligkeit der Strahlen'),
      ...middle,
      percent('radius', 'Radius', 50, 'Wie weit die Strahlen reichen'),
    ],
  }),
  drawn('bokeh', 'Bokeh-Lichter', ['#818cf8', '#c084fc'], {
    description: 'Legt weiche, farbige Lichtscheiben über das Bild',
    tags: ['bokeh', 'lichter', 'scheiben', 'romantisch', 'unschärfe'],
    parameters: [
      percent('intensity', 'Intensität', 70, 'Helligkeit der Lichter'),
      slider('count', 'Anzahl', 20, [1, 50, 1], 'Wie viele Lichter zu sehen sind'),
      pixels('minSize', 'Kleinste Größe', 20, [1, 300], 'Radius der kleinsten Lichter'),
      pixels('maxSize', 'Größte Größe', 80, [1, 300], 'Radius der größten Lichter'),
    ],
  }),
  drawn('lightLeak', 'Lichteinfall', ['#fef08a', '#fde047'], {
    description: 'Warmes Licht aus einer Ecke, wie in einer undichten Kamera',
    tags: ['light', 'leak', 'lichteinfall', 'warm', 'analog', 'vintage'],
    parameters: [
      percent('intensity', 'Intensität', 50, 'Helligkeit des Lichts'),
      color('color', 'Farbe', '#ffaa00', 'Farbe des Lichts'),
      select('position', 'Ecke', 'top-right', 'Woher das Licht kommt', CORNERS),
    ],
  }),
  drawn('filmBurn', 'Filmbrand', ['#dc2626', '#f97316'], {
    description: 'Wandernde überbelichtete Flecken wie am Ende einer Filmrolle',
    tags: ['film', 'burn', 'filmbrand', 'überbelichtet', 'analog', 'vintage'],
    parameters: [
      percent('intensity', 'Intensität', 40, 'Helligkeit der Flecken'),
      percent('spread', 'Streuung', 50, 'Größere Werte machen mehr, kleinere Flecken'),
    ],
  }),
]
