/*
 * Declares effects that correct light and colour, soften, stylize or key the picture, as data
 * without any drawing code. Each entry goes through a builder with its id, label, two colours and
 * a definition whose parameters become the user's controls. Ids have to be unique in the catalogue
 * and parameter names unique within an effect, since `indexEffects` throws on either kind of
 * double. Texts for the user are German, while the tags mix German and English so that a search in
 * either language can hit. Values are found by parameter name, so renaming one also concerns the
 * presets that set it.
 */
import { color, slider, toggle } from '../parameters'
import { degrees, effectsOf, percent, pixels, signed } from '../shaded'

/**
 * The category given here serves entries that name none: `emboss`, `mosaic`, `cartoon` and
 * `bevel-alpha`. The others set their own, such as 'keying' or 'channel', so changing this
 * argument would move just those four. The three builders take the same arguments, which makes it
 * easy to pick the wrong one without a type error: `shadow-highlight` is the only entry here made
 * with `drawn` and `auto-levels` the only one made with `painted`, while everything else uses
 * `shaded`.
 */
const { drawn, painted, shaded } = effectsOf('stylize')

/**
 * One object shared by `color-range-key`, `linear-color-key` and `advanced-spill-suppressor`, so a
 * new default or label reaches all three, and none of them may alter it for itself. The default
 * has red 10, green 208 and blue 32, a strong green that suits a green screen without any setting.
 * The `softness` sliders beside it look alike, too, but cannot be shared in the same way: only the
 * one of `linear-color-key` carries the unit '%'.
 */
const KEY_COLOUR = color('keyColor', 'Farbe', '#0ad020', 'Die Farbe des Hintergrunds')
/**
 * Shared by `emboss` and `bevel-alpha`, which both take it as their first control, so the two
 * start with light from the same direction. The common name 'angle' causes no clash, because
 * `effectParamsAt` reads the values for one effect definition at a time. An effect that needs
 * another starting angle or text wants a parameter of its own; changing this one would turn the
 * light in both.
 */
const ANGLE = degrees('angle', 'Lichtwinkel', 135, 'Wohin das Licht fällt')

/** Everyday corrections of light, colour and edges. */
export const adjustmentEffects = [
  drawn('shadow-highlight', 'Tiefen und Lichter', ['#1e293b', '#fde68a'], {
    category: 'color-correction',
    description: 'Hellt Schatten auf oder holt Zeichnung in helle Stellen zurück',
    tags: ['shadow', 'highlight', 'schatten', 'lichter', 'tiefen', 'gegenlicht'],
    parameters: [
      percent('shadowAmount', 'Schatten', 50, 'Hellere oder dunklere Schatten', -100),
      signed('highlightAmount', 'Lichter', 'Hellere oder dunklere Lichter'),
      percent('shadowTonalWidth', 'Umfang der Schatten', 50, 'Was alles als Schatten gilt', 1),
      percent('highlightTonalWidth', 'Umfang der Lichter', 50, 'Was alles als Licht gilt', 1),
      signed('midtoneContrast', 'Kontrast der Mitten', 'Stärkerer oder schwächerer Kontrast'),
    ],
  }),
  shaded('vibrance', 'Dynamik', ['#94a3b8', '#f43f5e'], {
    category: 'color-correction',
    description: 'Kräftigt blasse Farben und schont die, die schon kräftig sind',
    tags: ['vibrance', 'dynamik', 'sättigung', 'farbe', 'kräftig'],
    parameters: [percent('amount', 'Stärke', 50, 'Kräftigere oder blassere Farben', -100)],
  }),
  painted('auto-levels', 'Auto-Tonwerte', ['#0f172a', '#f8fafc'], {
    category: 'color-correction',
    description: 'Spreizt die Helligkeit des Bildes von Schwarz bis Weiß',
    tags: ['auto', 'levels', 'tonwerte', 'kontrast', 'automatisch'],
    parameters: [
      slider(
        'clip',
        'Abschneiden',
        0.5,
        [0, 5, 0.1],
        'Anteil der Pixel, der ganz schwarz oder weiß wird',
        '%',
      ),
      toggle('perChannel', 'Farbstich entfernen', false, 'Spreizt jeden Farbkanal für sich'),
      percent('amount', 'Stärke', 100, 'Anteil der Korrektur'),
    ],
  }),
  shaded('smart-blur', 'Selektiver Weichzeichner', ['#fda4af', '#fff1f2'], {
    category: 'basic',
    description: 'Glättet Flächen und lässt Kanten scharf',
    tags: ['smart', 'blur', 'weichzeichnen', 'haut', 'glätten', 'kanten'],
    parameters: [
      pixels('radius', 'Radius', 5, [0, 10, 0.5], 'Umkreis, aus dem geglättet wird'),
      slider('threshold', 'Schwelle', 40, [0, 255, 1], 'Größere Unterschiede gelten als Kante'),
    ],
  }),
  shaded('channel-blur', 'Kanäle weichzeichnen', ['#ef4444', '#3b82f6'], {
    category: 'channel',
    description: 'Zeichnet jeden Farbkanal für sich weich',
    tags: ['channel', 'blur', 'kanal', 'unschärfe', 'farbsaum'],
    parameters: [
      pixels('redRadius', 'Rot', 10, [0, 25, 0.5], 'Radius für den roten Kanal'),
      pixels('greenRadius', 'Grün', 0, [0, 25, 0.5], 'Radius für den grünen Kanal'),
      pixels('blueRadius', 'Blau', 0, [0, 25, 0.5], 'Radius für den blauen Kanal'),
      pixels('alphaRadius', 'Alpha', 0, [0, 25, 0.5], 'Radius für die Deckkraft'),
    ],
  }),
  shaded('emboss', 'Relief', ['#64748b', '#cbd5e1'], {
    description: 'Prägt das Bild in graues Blech',
    tags: ['emboss', 'relief', 'prägen', 'kanten'],
    parameters: [
      ANGLE,
      pixels('height', 'Höhe', 2, [0.5, 20, 0.5], 'Breite der Kanten'),
      slider('amount', 'Stärke', 100, [0, 500, 1], 'Tiefe der Prägung', '%'),
    ],
  }),
  shaded('mosaic', 'Mosaik', ['#f59e0b', '#0ea5e9'], {
    description: 'Setzt das Bild aus gleich großen Steinen zusammen',
    tags: ['mosaic', 'mosaik', 'steine', 'verpixeln', 'unkenntlich'],
    parameters: [
      slider('columns', 'Spalten', 40, [1, 400, 1], 'Steine nebeneinander'),
      slider('rows', 'Zeilen', 22, [1, 400, 1], 'Steine übereinander'),
      toggle('sharpEdges', 'Farbe der Mitte', true, 'Aus: jeder Stein bekommt seine mittlere Farbe'),
    ],
  }),
  shaded('cartoon', 'Comic', ['#facc15', '#111827'], {
    description: 'Wenige Farben und schwarze Umrisse wie in einem Comic',
    tags: ['cartoon', 'comic', 'umriss', 'zeichnung'],
    parameters: [
      percent('edgeThreshold', 'Kantenschwelle', 60, 'Ab wann ein Umriss gezogen wird', 1),
      pixels('edgeWidth', 'Strichbreite', 1.5, [0.5, 10, 0.5], 'Breite der Umrisse'),
      slider('colorLevels', 'Farbstufen', 6, [2, 32, 1], 'Helligkeiten in jedem Kanal'),
      percent('edgeOpacity', 'Deckkraft der Umrisse', 100, 'Wie schwarz die Umrisse sind'),
    ],
  }),
  shaded('invert-channels', 'Kanäle umkehren', ['#22d3ee', '#f472b6'], {
    category: 'channel',
    description: 'Kehrt einzelne Farbkanäle oder die Deckkraft um',
    tags: ['invert', 'channels', 'umkehren', 'negativ', 'kanal'],
    parameters: [
      toggle('invertRed', 'Rot', true, 'Kehrt den roten Kanal um'),
      toggle('invertGreen', 'Grün', true, 'Kehrt den grünen Kanal um'),
      toggle('invertBlue', 'Blau', true, 'Kehrt den blauen Kanal um'),
      toggle('invertAlpha', 'Alpha', false, 'Vertauscht deckend und durchsichtig'),
      percent('blend', 'Stärke', 100, 'Anteil des umgekehrten Bildes'),
    ],
  }),
  shaded('color-range-key', 'Farbbereich-Key', ['#16a34a', '#052e16'], {
    category: 'keying',
    description: 'Stellt einen Bereich ähnlicher Farben frei',
    tags: ['color', 'range', 'key', 'farbbereich', 'freistellen', 'greenscreen'],
    parameters: [
      KEY_COLOUR,
      slider('hueRange', 'Farbton', 30, [0, 180, 1], 'Zulässiger Abstand im Farbton', '°'),
      percent('satRange', 'Sättigung', 50, 'Zulässiger Abstand in der Sättigung'),
      percent('lumRange', 'Helligkeit', 50, 'Zulässiger Abstand in der Helligkeit'),
      slider('softness', 'Weichheit', 10, [0.1, 100, 0.1], 'Breite des Übergangs'),
    ],
  }),
  shaded('linear-color-key', 'Linearer Farb-Key', ['#15803d', '#bbf7d0'], {
    category: 'keying',
    description: 'Macht durchsichtig, was nahe an einer Farbe liegt',
    tags: ['linear', 'color', 'key', 'freistellen', 'farbe'],
    parameters: [
      KEY_COLOUR,
      percent('tolerance', 'Toleranz', 30, 'Bis zu diesem Abstand ist alles durchsichtig'),
      slider('softness', 'Weichheit', 10, [0.1, 100, 0.1], 'Breite des Übergangs', '%'),
    ],
  }),
  shaded('advanced-spill-suppressor', 'Hintergrundlicht entfernen', ['#4ade80', '#fecaca'], {
    category: 'keying',
    description: 'Nimmt den Schein eines farbigen Hintergrunds aus Haut und Haaren',
    tags: ['spill', 'suppressor', 'farbstich', 'farbsaum', 'greenscreen', 'schein'],
    parameters: [
      KEY_COLOUR,
      percent('amount', 'Stärke', 100, 'Anteil, der entfernt wird'),
      signed('balance', 'Balance', 'Nach welchem der beiden anderen Kanäle es sich richtet'),
    ],
  }),
  shaded('bevel-alpha', 'Abgeschrägte Kante', ['#475569', '#e2e8f0'], {
    description: 'Gibt dem Rand der Deckkraft Licht und Schatten',
    tags: ['bevel', 'alpha', 'kante', 'plastisch', '3d'],
    parameters: [
      ANGLE,
      pixels('depth', 'Tiefe', 5, [0, 10, 0.5], 'Breite der Schräge'),
      percent('lightIntensity', 'Licht', 50, 'Wie stark das Licht wirkt'),
    ],
  }),
]
