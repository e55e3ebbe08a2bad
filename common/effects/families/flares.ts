/*
 * Describes two effects with a light source in the picture: one makes the picture itself stream
 * out of a point, the other adds a light with its reflections. Both go through the same builder,
 * and their parameters are listed in the order written.
 */
import { color, select, slider, still } from '../parameters'
import { effectsOf, middle, percent } from '../shaded'

/**
 * Only light-burst names a renderFn; lensFlare leaves that option out.
 */
const { painted } = effectsOf('atmosphere')

/**
 * lensFlare has its own centre parameters instead of middle, which lets the light start at 25 and
 * 25, in the upper left. Its brightness is a slider with a % unit because it goes up to 200. The
 * lensType default is the key '105mm', not the label '105 mm'. A stretch of 0 leaves the streak
 * out until someone raises it.
 */
export const flareEffects = [
  painted('light-burst', 'Lichtausbruch', ['#fffbeb', '#f59e0b'], {
    description: 'Lässt das ganze Bild aus einem Punkt heraus strahlen',
    tags: ['light', 'burst', 'licht', 'strahlen', 'explosion', 'zoom'],
    renderFn: 'applyCCLightBurst',
    parameters: [
      percent('intensity', 'Intensität', 80, 'Helligkeit der Strahlen'),
      ...middle,
      percent('rayLength', 'Strahllänge', 80, 'Wie weit das Bild ausstrahlt'),
      still(slider('rayCount', 'Feinheit', 32, [2, 64, 1], 'Größere Werte machen die Strahlen weicher')),
    ],
  }),
  painted('lensFlare', 'Blendenflecke', ['#fff4e0', '#1d4ed8'], {
    description: 'Eine Lichtquelle, die ins Objektiv scheint, mit ihren Spiegelungen',
    tags: ['lens', 'flare', 'blendenfleck', 'sonne', 'gegenlicht', 'objektiv', 'reflexion'],
    parameters: [
      percent('centerX', 'Licht X', 25, 'Waagerechte Lage der Lichtquelle'),
      percent('centerY', 'Licht Y', 25, 'Senkrechte Lage der Lichtquelle'),
      slider('brightness', 'Helligkeit', 100, [0, 200, 1], 'Helligkeit und Größe des Lichts', '%'),
      select('lensType', 'Objektiv', '105mm', 'Längere Objektive spiegeln öfter', {
        '50mm': '50 mm',
        '105mm': '105 mm',
        '300mm': '300 mm',
      }),
      color('flareColor', 'Farbe', '#fff4e0', 'Farbe des Lichts'),
      percent(
        'anamorphicStretch',
        'Lichtstreifen',
        0,
        'Ein waagerechter Streifen wie bei Breitbildobjektiven',
      ),
      still(slider('hexagonCount', 'Sechsecke', 6, [0, 12, 1], 'Anzahl der Spiegelungen in Form der Blende')),
    ],
  }),
]
