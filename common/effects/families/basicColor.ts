/*
 * Declares the basic colour effects, from brightness to fading, as data: builders take an id, a
 * label, two colours and a definition with the controls. Larger sets of controls are prepared
 * above the list, where `MIX` computes the nine of the channel mixer and `masterHsl` is used by
 * two effects. Ids such as 'hue-saturation' and 'hueSaturation' differ only in spelling yet are
 * separate effects, so they must be written exactly.
 */
import { curve, slider } from '../parameters'
import { degrees, effectsOf, percent, signed } from '../shaded'
import type { EffectParameter } from '../types'

/**
 * Entries without a `category` rely on 'basic' from here, for instance `sepia` and `fade`;
 * `levels`, `hueRotate` and others name their own.
 */
const { drawn, shaded } = effectsOf('basic')

/**
 * Keys become parameter names and values become labels of `selectiveHsl`, in the order written
 * here. Each gets three numbers that start at 0. `hslCustom` belongs together with the slider
 * `customHueCenter`, which says where on the hue circle, from 0 to 1, that range lies. Renaming a
 * key changes the name under which its values are looked up.
 */
const HUES = {
  hslRot: 'Rot',
  hslOrange: 'Orange',
  hslGelb: 'Gelb',
  hslGruen: 'Grün',
  hslCyan: 'Cyan',
  hslBlau: 'Blau',
  hslViolett: 'Violett',
  hslMagenta: 'Magenta',
  hslCustom: 'Eigener Farbton',
}

/**
 * A 3 by 3 matrix as a flat list, one output channel after the other: the three sources for red
 * come first, then those for green and blue.
 */
const MIX: EffectParameter[] = (['Rot', 'Grün', 'Blau'] as const).flatMap((out, row) =>
  (['Rot', 'Grün', 'Blau'] as const).map((from, column) => {
    // Must keep the order of the German lists, since `row` and `column` index both.
    const names = ['Red', 'Green', 'Blue']
    // Output first, then source: row 1 and column 2 give 'greenBlue', labelled 'Grün aus Blau'.
    const name = `${names[row]!.toLowerCase()}${names[column]}`
    // With 100 on the diagonal and 0 elsewhere, each channel starts as itself and the picture is
    // unchanged. Negative shares subtract a source, and 200 doubles it.
    return slider(
      name,
      `${out} aus ${from}`,
      row === column ? 100 : 0,
      [-200, 200, 1],
      `Anteil von ${from} an ${out}`,
      '%',
    )
  }),
)

/**
 * The same array serves 'hue-saturation' and 'hueSaturation', which differ in category and label
 * but not in their controls. A change to a range or default therefore reaches both. The hue starts
 * at 0, unlike the angle of `hueRotate`, which starts at 60 and so shows an effect at once.
 */
const masterHsl = [
  degrees('masterHue', 'Farbton', 0, 'Dreht alle Farben im Farbkreis', -180),
  signed('masterSaturation', 'Sättigung', 'Kräftigere oder blassere Farben'),
  signed('masterLightness', 'Helligkeit', 'Hellere oder dunklere Farben'),
]

/**
 * Many entries start out neutral, such as `levels` with 0 and 255 for input and output and a gamma
 * of 1. Others act as soon as they are added: `invert` and `sepia` start at 100, `fade` at 30.
 * `grayscale` counts the other way, from -100 for no colour up to 0, and starts at -100. In
 * `selectiveHsl`, `parts: 'hsl'` is added to what `curve` returns, marking the three numbers as
 * hue, saturation and luminance.
 */
export const basicColorEffects = [
  drawn('brightnessContrast', 'Helligkeit/Kontrast', ['#fbbf24', '#f59e0b'], {
    description: 'Macht das Bild heller oder dunkler, kräftiger oder flauer',
    tags: ['brightness', 'contrast', 'helligkeit', 'kontrast', 'hell', 'dunkel'],
    parameters: [
      signed('brightness', 'Helligkeit', 'Heller oder dunkler'),
      signed('contrast', 'Kontrast', 'Stärkerer oder schwächerer Kontrast'),
    ],
  }),
  shaded('brightness', 'Helligkeit', ['#78716c', '#fef9c3'], {
    description: 'Macht das Bild heller oder dunkler',
    tags: ['brightness', 'helligkeit', 'hell', 'dunkel'],
    parameters: [signed('amount', 'Stärke', 'Heller oder dunkler')],
  }),
  shaded('contrast', 'Kontrast', ['#0a0a0a', '#fafafa'], {
    description: 'Verstärkt oder mildert die Unterschiede zwischen Hell und Dunkel',
    tags: ['contrast', 'kontrast'],
    parameters: [signed('amount', 'Stärke', 'Stärkerer oder schwächerer Kontrast')],
  }),
  drawn('saturation', 'Sättigung', ['#ec4899', '#f472b6'], {
    description: 'Macht Farben kräftiger oder blasser',
    tags: ['saturation', 'sättigung', 'farbe', 'bunt'],
    parameters: [signed('saturation', 'Sättigung', 'Kräftigere oder blassere Farben')],
  }),
  shaded('grayscale', 'Graustufen', ['#404040', '#d4d4d4'], {
    description: 'Nimmt dem Bild die Farben',
    tags: ['grayscale', 'graustufen', 'schwarzweiß', 'monochrom'],
    parameters: [slider('amount', 'Sättigung', -100, [-100, 0, 1], 'Bei -100 bleibt keine Farbe', '%')],
  }),
  drawn('exposure', 'Belichtung', ['#fef3c7', '#fde68a'], {
    description: 'Belichtet das Bild wie an der Kamera nach',
    tags: ['exposure', 'belichtung', 'blende', 'gamma'],
    parameters: [
      slider('exposure', 'Belichtung', 0, [-5, 5, 0.05], 'In Blendenstufen'),
      slider('gamma', 'Gamma', 1, [0.1, 4, 0.01], 'Hellt die Mitten auf oder dunkelt sie ab'),
    ],
  }),
  drawn('levels', 'Tonwertkorrektur', ['#111827', '#f3f4f6'], {
    category: 'color-correction',
    description: 'Setzt den schwärzesten und den weißesten Punkt und die Mitten',
    tags: ['levels', 'tonwert', 'schwarzpunkt', 'weißpunkt', 'gamma'],
    parameters: [
      slider('inputBlack', 'Eingang Schwarz', 0, [0, 255, 1], 'Was dunkler ist, wird schwarz'),
      slider('inputWhite', 'Eingang Weiß', 255, [0, 255, 1], 'Was heller ist, wird weiß'),
      slider('gamma', 'Gamma', 1, [0.1, 5, 0.01], 'Hellt die Mitten auf oder dunkelt sie ab'),
      slider('outputBlack', 'Ausgang Schwarz', 0, [0, 255, 1], 'Dunkelster Wert im Bild'),
      slider('outputWhite', 'Ausgang Weiß', 255, [0, 255, 1], 'Hellster Wert im Bild'),
    ],
  }),
  drawn('hue-saturation', 'Farbton/Sättigung', ['#ef4444', '#3b82f6'], {
    category: 'color-correction',
    description: 'Verschiebt Farbton, Sättigung und Helligkeit aller Farben',
    tags: ['hue', 'saturation', 'farbton', 'sättigung', 'hsl'],
    parameters: masterHsl,
  }),
  drawn('hueSaturation', 'Farbton, Sättigung, Helligkeit', ['#f59e0b', '#8b5cf6'], {
    category: 'color',
    description: 'Verschiebt Farbton, Sättigung und Helligkeit aller Farben',
    tags: ['hue', 'saturation', 'lightness', 'farbton', 'sättigung', 'hsl'],
    parameters: masterHsl,
  }),
  shaded('hueRotate', 'Farbton drehen', ['#22c55e', '#d946ef'], {
    category: 'color',
    description: 'Dreht alle Farben im Farbkreis',
    tags: ['hue', 'rotate', 'farbton', 'drehen', 'farbkreis'],
    parameters: [degrees('angle', 'Winkel', 60, 'Drehung im Farbkreis')],
  }),
  shaded('selectiveHsl', 'Selektives HSL', ['#f97316', '#0ea5e9'], {
    category: 'color-correction',
    description: 'Ändert einzelne Farbbereiche: Farbton, Sättigung und Luminanz',
    tags: ['hsl', 'selective', 'selektiv', 'farbbereich'],
    parameters: [
      ...Object.entries(HUES).map(([name, label]) => ({
        ...curve(name, label, [0, 0, 0], 'Farbton in Grad, Sättigung und Luminanz in Prozent'),
        parts: 'hsl' as const,
      })),
      slider('customHueCenter', 'Mitte des eigenen Farbtons', 0, [0, 1, 0.001], 'Stelle im Farbkreis'),
    ],
  }),
  drawn('channel-mixer', 'Kanalmixer', ['#ef4444', '#22c55e'], {
    category: 'channel',
    description: 'Mischt Rot, Grün und Blau neu',
    tags: ['channel', 'mixer', 'kanal', 'mischen', 'rgb'],
    parameters: MIX,
  }),
  drawn('invert', 'Invertieren', ['#f8fafc', '#0f172a'], {
    description: 'Kehrt alle Farben um wie ein Negativ',
    tags: ['invert', 'negativ', 'umkehren'],
    parameters: [percent('amount', 'Stärke', 100, 'Anteil des Negativs')],
  }),
  drawn('sepia', 'Sepia', ['#78350f', '#fde68a'], {
    description: 'Färbt das Bild braun wie eine alte Fotografie',
    tags: ['sepia', 'alt', 'vintage', 'braun'],
    parameters: [percent('intensity', 'Intensität', 100, 'Anteil der Färbung')],
  }),
  shaded('fade', 'Verblassen', ['#94a3b8', '#ffffff'], {
    description: 'Bleicht das Bild aus wie ein altes Foto',
    tags: ['fade', 'verblassen', 'bleich', 'weiß'],
    parameters: [percent('amount', 'Stärke', 30, 'Wie blass das Bild wird')],
  }),
]
