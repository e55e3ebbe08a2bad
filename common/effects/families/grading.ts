/*
 * Describes the tools for colour correction, from white balance and curves to selecting a colour
 * and converting between colour spaces. Values shared by several parameters are kept above the
 * list: the neutral curve, the colour space choices and a function that makes the three sliders of
 * one selection range. The entries spread or pass these in, so a change to one of them reaches
 * each place that uses it. Nothing is calculated on pixels here.
 */
import { curve, select, silent, slider, toggle } from '../parameters'
import { degrees, effectsOf, signed } from '../shaded'

/**
 * highlightsShadows is the one entry built with drawn; the others use shaded.
 */
const { drawn, shaded } = effectsOf('color-correction')

/**
 * The neutral curve: output equals input from black at 0 to white at 1, so 0.3 stays 0.3 and an
 * untouched curve changes nothing. The same array is passed as the default of four curves, so it
 * must not be altered in place.
 */
const STRAIGHT = [
  { x: 0, y: 0 },
  { x: 1, y: 1 },
]

/** A range of one quantity: its middle, how far it reaches to both sides, and how softly it ends. */
const range = (key: string, label: string, [middle, max, unit]: [number, number, string]) => {
  // The centre key keeps the capital while the other two start in lower case: 'Hue' gives
  // centerHue, hueRange and hueSoftness. The reach stops at max / 2, since it counts to both
  // sides: 180 degrees each way already covers the full circle of 360. For saturation, a middle of
  // 50 with the default reach of 30 selects 20 to 80.
  const name = key.toLowerCase()
  return [
    slider(`center${key}`, label, middle, [0, max, 1], 'Mitte der Auswahl', unit),
    slider(`${name}Range`, `${label}: Breite`, 30, [0, max / 2, 1], 'Reichweite zu beiden Seiten', unit),
    slider(`${name}Softness`, `${label}: Weichheit`, 10, [0, 100, 1], 'Weiche Kante der Auswahl', unit),
  ]
}

/**
 * The keys are the values stored for a choice and the texts are only labels, so renaming a key
 * would break the defaults 'rec2020' and 'rec709' below. Source and target of the conversion share
 * this table and therefore offer the same choices in the same order.
 */
const COLOUR_SPACES = {
  srgb: 'sRGB',
  rec709: 'Rec. 709',
  rec2020: 'Rec. 2020',
  'dci-p3': 'DCI-P3',
  acescg: 'ACEScg',
  linear: 'Linear',
}

/**
 * Order in the effect stack matters for skinToneProtect: it brings back skin tones changed by
 * colour effects before it, at 0.7 with 70 percent of the original. In hdrTonemap the exposure is
 * in stops and comes before the conversion, so 1 doubles the light and -1 halves it. The pivot is
 * the brightness that contrast leaves alone, 0.5 by default. corrHue starts at -180 because it is
 * a shift in either direction, not a hue. The key 'white' of whitesBlacks and the silent 'whites'
 * of highlightsShadows are separate parameters of separate effects.
 */
export const gradingEffects = [
  shaded('temperature', 'Weißabgleich', ['#3b82f6', '#f59e0b'], {
    description: 'Macht das Bild wärmer oder kühler, grüner oder rötlicher',
    tags: ['temperature', 'white balance', 'weißabgleich', 'farbtemperatur', 'warm', 'kühl'],
    parameters: [
      signed('temperature', 'Temperatur', 'Negativ kühler, positiv wärmer'),
      signed('tint', 'Tönung', 'Negativ rötlicher, positiv grüner'),
    ],
  }),
  shaded('curves', 'Gradationskurven', ['#0f172a', '#e2e8f0'], {
    description: 'Ordnet jeder Helligkeit eine neue zu, zusammen oder für jede Farbe',
    tags: ['curves', 'kurven', 'gradation', 'tonwert', 'kontrast'],
    parameters: [
      curve('masterPoints', 'Alle Farben', STRAIGHT, 'Kurve für das ganze Bild'),
      curve('redPoints', 'Rot', STRAIGHT, 'Kurve des roten Kanals'),
      curve('greenPoints', 'Grün', STRAIGHT, 'Kurve des grünen Kanals'),
      curve('bluePoints', 'Blau', STRAIGHT, 'Kurve des blauen Kanals'),
    ],
  }),
  drawn('highlightsShadows', 'Lichter/Schatten', ['#1f2937', '#fde68a'], {
    description: 'Hellt dunkle und helle Bildteile getrennt auf oder ab',
    tags: ['highlights', 'shadows', 'lichter', 'schatten', 'aufhellen'],
    parameters: [
      signed('highlights', 'Lichter', 'Helle Stellen heller oder dunkler'),
      signed('shadows', 'Schatten', 'Dunkle Stellen heller oder dunkler'),
      // Only the sliders of a clip set it.
      silent('whites', 0),
    ],
  }),
  shaded('whitesBlacks', 'Weiß/Schwarz', ['#000000', '#f8fafc'], {
    description: 'Verschiebt den weißesten und den schwärzesten Punkt',
    tags: ['whites', 'blacks', 'weiß', 'schwarz', 'weißpunkt', 'schwarzpunkt'],
    parameters: [
      signed('white', 'Weiß', 'Positiv hellt bis zum Weiß auf, negativ dunkelt ab'),
      signed('blacks', 'Schwarz', 'Positiv hellt die dunkelsten Stellen auf'),
    ],
  }),
  shaded('contrastPivot', 'Kontrast um Drehpunkt', ['#111827', '#9ca3af'], {
    description: 'Kontrast, bei dem eine gewählte Helligkeit gleich bleibt',
    tags: ['contrast', 'pivot', 'kontrast', 'drehpunkt'],
    parameters: [
      signed('contrast', 'Kontrast', 'Stärkerer oder schwächerer Kontrast'),
      slider('pivot', 'Drehpunkt', 0.5, [0, 1, 0.01], 'Helligkeit, die gleich bleibt'),
    ],
  }),
  shaded('hslQualifier', 'HSL-Qualifier', ['#16a34a', '#f43f5e'], {
    description: 'Grenzt eine Farbe genau ein und ändert nur sie',
    tags: ['hsl', 'qualifier', 'auswahl', 'farbbereich', 'selektiv'],
    parameters: [
      ...range('Hue', 'Farbton', [0, 360, '°']),
      ...range('Sat', 'Sättigung', [50, 100, '%']),
      ...range('Lum', 'Helligkeit', [50, 100, '%']),
      slider('denoise', 'Auswahl bereinigen', 0, [0, 1, 0.01], 'Lässt schwach ausgewählte Stellen weg'),
      toggle('invert', 'Umkehren', false, 'Alles außer der Auswahl ändern'),
      toggle('showKey', 'Auswahl anzeigen', false, 'Zeigt, was ausgewählt ist, in Weiß'),
      degrees('corrHue', 'Neuer Farbton', 0, 'Verschiebt den Farbton in der Auswahl', -180),
      signed('corrSat', 'Neue Sättigung', 'Kräftigere oder blassere Farben in der Auswahl'),
      signed('corrLum', 'Neue Helligkeit', 'Hellere oder dunklere Farben in der Auswahl'),
    ],
  }),
  shaded('skinToneProtect', 'Hauttöne schützen', ['#f3c9a5', '#0f766e'], {
    description: 'Nimmt Hauttöne von den Farbeffekten aus, die vor ihm stehen',
    tags: ['skin', 'haut', 'hautton', 'schutz', 'gesicht'],
    parameters: [
      slider('protection', 'Schutz', 0.7, [0, 1, 0.01], 'Anteil der ursprünglichen Hauttöne'),
      slider('softness', 'Weichheit', 0.5, [0, 1, 0.01], 'Wie weit der Schutz über Hauttöne hinausreicht'),
    ],
  }),
  shaded('hdrTonemap', 'HDR zu SDR', ['#7c2d12', '#fef3c7'], {
    description: 'Holt HDR-Aufnahmen in den Helligkeitsumfang üblicher Bildschirme',
    tags: ['hdr', 'sdr', 'tonemap', 'pq', 'hlg', 'dynamikumfang'],
    parameters: [
      select('toneMapMode', 'Verfahren', 'filmic', 'Wie die Aufnahme umgerechnet wird', {
        pq: 'PQ (HDR10)',
        hlg: 'HLG',
        reinhard: 'Reinhard',
        filmic: 'Filmisch',
      }),
      slider('exposure', 'Belichtung', 0, [-5, 5, 0.05], 'In Blendenstufen, vor der Umrechnung'),
      slider('maxNits', 'Spitzenhelligkeit', 1000, [100, 10000, 10], 'Hellster Wert der Aufnahme', 'nits'),
      slider('paperWhite', 'Papierweiß', 203, [80, 480, 1], 'Helligkeit von normalem Weiß', 'nits'),
    ],
  }),
  shaded('colorSpace', 'Farbraum umwandeln', ['#0ea5e9', '#22c55e'], {
    description: 'Bringt Aufnahmen mit anderem Farbraum in den des Films',
    tags: ['color space', 'farbraum', 'rec2020', 'p3', 'acescg', 'linear', 'tone mapping'],
    parameters: [
      select('from', 'Von', 'rec2020', 'Farbraum der Aufnahme', COLOUR_SPACES),
      select('to', 'Nach', 'rec709', 'Farbraum des Films', COLOUR_SPACES),
      select('toneMap', 'Lichter', 'none', 'Was mit zu hellen Stellen geschieht', {
        none: 'Unverändert',
        'aces-filmic': 'Filmisch abrollen',
        reinhard: 'Sanft abrollen',
      }),
    ],
  }),
]
