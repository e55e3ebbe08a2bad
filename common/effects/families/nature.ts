/*
 * Declares effects that simulate weather, water, bubbles, stars and liquid metal, or rebuild the
 * picture from balls. The entries are plain data, but the wrapper around a parameter matters as
 * much as its range, because these pictures depend on time. Rates of motion go through withPast,
 * values that must hold one setting go through still, and the rest may change freely. Two small
 * local helpers bundle the wrapper with a fitting slider, so a speed or a particle count is
 * declared the same way across the list.
 */
import { color, slider, still, withPast } from '../parameters'
import { degrees, effectsOf, percent, pixels } from '../shaded'

/**
 * No entry in this list overrides the category 'simulation'.
 */
const { painted } = effectsOf('simulation')

/**
 * Builds a px/s slider with step 1 and wraps it in withPast, since distance travelled depends on
 * every earlier speed and not just the current one. At 50 px/s a flake has covered 100 px after
 * two seconds; if the speed then became 100 and distance were taken as speed times time, it would
 * leap to 200 px. The Name type parameter keeps the literal name in the type instead of widening
 * it to string.
 */
const perSecond = <Name extends string>(
  name: Name,
  label: string,
  value: number,
  [min, max]: [number, number],
  text: string,
) => withPast(slider(name, label, value, [min, max, 1], text, 'px/s'))

/**
 * Builds a whole-number slider that starts at 1, so zero particles cannot be chosen, and only the
 * upper limit varies by effect. still holds the number constant, as it does for the drop depth in
 * rainfall.
 */
const count = <Name extends string>(name: Name, label: string, value: number, max: number, text: string) =>
  still(slider(name, label, value, [1, max, 1], text))

/**
 * Choose the wrapper by what a value does over time: speeds, and things that alter speed such as
 * variation, gravity, viscosity or direction, take withPast, while sizes, opacities and colours
 * stay bare. Speeds not measured in px/s, as in wave-world and foam, wrap a slider directly,
 * because perSecond fixes unit and step. Wind differs between entries: in snowfall it is a
 * sideways speed, in rainfall a slant in percent, whose last argument lowers the minimum to -100
 * so rain can lean both ways. In mercury the default direction 270 points up while positive
 * gravity pulls down, so the two oppose each other.
 */
export const natureEffects = [
  painted('snowfall', 'Schneefall', ['#e0f2fe', '#64748b'], {
    description: 'Lässt es im Bild schneien',
    tags: ['snow', 'schnee', 'schneefall', 'winter', 'flocken', 'weihnachten'],
    renderFn: 'applyCCSnowfall',
    parameters: [
      count('count', 'Flocken', 250, 1000, 'Wie viele Flocken zu sehen sind'),
      perSecond('speed', 'Tempo', 50, [0, 500], 'Wie schnell die Flocken fallen'),
      pixels('size', 'Größe', 6, [1, 20], 'Radius der Flocken'),
      withPast(percent('variation', 'Vielfalt', 80, 'Wie verschieden die Flocken sind')),
      perSecond('wind', 'Wind', 20, [-500, 500], 'Wie schnell die Flocken zur Seite treiben'),
    ],
  }),
  painted('rainfall', 'Regen', ['#94a3b8', '#1e3a5f'], {
    description: 'Lässt es im Bild regnen',
    tags: ['rain', 'regen', 'tropfen', 'wetter', 'sturm'],
    renderFn: 'applyCCRainfall',
    parameters: [
      count('drops', 'Tropfen', 500, 3000, 'Wie viele Tropfen zu sehen sind'),
      perSecond('speed', 'Tempo', 1400, [100, 5000], 'Wie schnell der Regen fällt'),
      pixels('size', 'Größe', 14, [1, 60], 'Länge und Breite der Tropfen'),
      percent('wind', 'Wind', 10, 'Wie schräg der Regen fällt', -100),
      // Each drop's speed follows from it: keyed, all drops would jump.
      still(percent('spread', 'Tiefe', 80, 'Wie verschieden weit die Tropfen weg sind')),
      percent('opacity', 'Deckkraft', 60, 'Wie deutlich die Tropfen sind'),
      color('color', 'Farbe', '#c8d8f0', 'Farbe der Tropfen'),
    ],
  }),
  painted('puddle-rain', 'Regen auf Wasser', ['#b0c4de', '#0c4a6e'], {
    description: 'Tropfen, die unten im Bild aufschlagen und Ringe ziehen',
    tags: ['drizzle', 'regen', 'pfütze', 'wasser', 'ringe', 'tropfen'],
    renderFn: 'applyCCDrizzle',
    parameters: [
      count('drops', 'Tropfen', 300, 1000, 'Wie viele Tropfen zu sehen sind'),
      pixels('rippleSize', 'Ringgröße', 80, [2, 200], 'Wie weit die Ringe werden'),
      percent('rippleOpacity', 'Deckkraft', 90, 'Wie deutlich die Ringe sind'),
      color('color', 'Farbe', '#b0c4de', 'Farbe von Tropfen und Ringen'),
    ],
  }),
  painted('wave-world', 'Wasseroberfläche', ['#67e8f9', '#155e75'], {
    description: 'Das Bild durch sanft bewegtes Wasser',
    tags: ['wave', 'wellen', 'wasser', 'oberfläche', 'unterwasser', 'spiegelung'],
    parameters: [
      percent('height', 'Wellenhöhe', 60, 'Höhe der Wellen'),
      percent('steepness', 'Brechung', 50, 'Wie stark die Wellen das Bild verzerren'),
      slider('frequency', 'Wellenzahl', 5, [1, 40, 0.5], 'Wie viele Wellen nebeneinander liegen'),
      withPast(slider('speed', 'Tempo', 100, [0, 500, 1], 'Wie schnell die Wellen laufen', '%')),
      percent('damping', 'Dämpfung', 10, 'Beruhigt das Wasser'),
    ],
  }),
  painted('foam', 'Schaum', ['#ffffff', '#7dd3fc'], {
    description: 'Treibende Blasen, die platzen und neu entstehen',
    tags: ['foam', 'schaum', 'blasen', 'seife', 'wasser', 'bad'],
    parameters: [
      pixels('bubbleSize', 'Blasengröße', 40, [5, 200], 'Größe der Blasen'),
      percent('bubbleSizeVariation', 'Vielfalt', 50, 'Wie weit die Blasen auseinanderliegen'),
      percent('coverage', 'Bedeckung', 60, 'Wie viel vom Bild der Schaum bedeckt'),
      withPast(slider('speed', 'Tempo', 1, [0, 5, 0.1], 'Wie schnell der Schaum lebt')),
      withPast(percent('viscosity', 'Zähigkeit', 50, 'Wie träge die Blasen treiben')),
      withPast(percent('popRate', 'Platzen', 20, 'Wie oft Blasen platzen')),
      percent('opacity', 'Deckkraft', 80, 'Wie dicht der Schaum ist'),
      color('color', 'Farbe', '#ffffff', 'Farbe des Schaums'),
    ],
  }),
  painted('ball-action', 'Kugelbild', ['#fb923c', '#4c1d95'], {
    description: 'Setzt das Bild aus Kugeln zusammen',
    tags: ['ball', 'kugeln', 'perlen', 'mosaik', 'punkte'],
    renderFn: 'applyCCBallAction',
    parameters: [
      slider('gridSize', 'Kugeln in einer Reihe', 50, [2, 200, 1], 'Wie viele Kugeln nebeneinander liegen'),
      slider('scatter', 'Streuung', 0, [0, 1000, 1], 'Wie weit die Kugeln wegrollen', '%'),
    ],
  }),
  painted('star-burst', 'Sternenflug', ['#fde68a', '#0f172a'], {
    description: 'Sterne, die aus der Mitte des Bildes entgegenfliegen',
    tags: ['star', 'burst', 'sterne', 'weltall', 'flug', 'funkeln'],
    renderFn: 'applyCCStarBurst',
    parameters: [
      count('starCount', 'Sterne', 400, 1000, 'Wie viele Sterne fliegen'),
      perSecond('speed', 'Tempo', 150, [0, 2000], 'Wie schnell die Sterne fliegen'),
      withPast(percent('scatter', 'Vielfalt', 50, 'Wie verschieden schnell die Sterne sind')),
      pixels('size', 'Größe', 8, [1, 20], 'Radius der Sterne'),
    ],
  }),
  painted('mercury', 'Flüssigmetall', ['#f1f5f9', '#475569'], {
    description: 'Tropfen aus flüssigem Metall, die ineinanderlaufen',
    tags: ['mercury', 'quecksilber', 'metall', 'flüssig', 'tropfen', 'blob'],
    renderFn: 'applyCCMrMercury',
    parameters: [
      count('blobCount', 'Tropfen', 15, 40, 'Wie viele Tropfen zu sehen sind'),
      pixels('blobSize', 'Größe', 40, [5, 200], 'Radius der Tropfen'),
      perSecond('velocity', 'Tempo', 200, [0, 1000], 'Wie schnell die Tropfen fliegen'),
      withPast(slider('gravity', 'Schwerkraft', 60, [-500, 500, 1], 'Zieht die Tropfen nach unten', 'px/s²')),
      withPast(degrees('direction', 'Richtung', 270, '0 ist rechts, 90 unten, 270 oben')),
      slider('threshold', 'Dichte', 60, [10, 300, 1], 'Größere Werte trennen die Tropfen', '%'),
      color('color', 'Farbe', '#c0c0c0', 'Farbe des Metalls'),
    ],
  }),
]
