/*
 * Describes colour, channel and threshold effects as data: an id, a German label, two swatch
 * colours and the parameters a user can set. `painted` supplies the category, a GPU flag that is
 * off and a routine name made from the id, then spreads the entry's own fields over these. An
 * entry therefore states `category` or `renderFn` where the derived value does not fit. The tables
 * of channels, sums and sources feed the `select` lists, with keys as the option values and texts
 * as their labels.
 */
import { LUT_LOOK_NAMES } from '../looks'
import { clipReference, color, select, slider, toggle } from '../parameters'
import { effectsOf, percent, signed } from '../shaded'

/**
 * Entries without a `category` of their own, such as `photoFilter`, land in color-correction. The
 * routine name is derived here too: `photoFilter` gives `applyPhotoFilter`, whereas `tint` would
 * give `applyTint` and so names `applyTintEffect` itself. Changing an id that has no `renderFn`
 * beside it thus changes the routine's name as well.
 */
const { painted } = effectsOf('color-correction')

/**
 * Used for both ends of `channelCombiner` and spread into `SOURCES`, so a channel added here also
 * turns up in the four lists of `setChannels`. Options appear in the order in which the keys are
 * written.
 */
const CHANNELS = { red: 'Rot', green: 'Grün', blue: 'Blau' }

/**
 * Shared by `channelCombiner` and `compoundArithmetic`, so the routines of both have to know a key
 * that is added here. `compoundArithmetic` puts four more behind these, which makes eight; its
 * default, `screen`, is one of the four and is not on offer in `channelCombiner`.
 */
const SUMS = { copy: 'Kopieren', add: 'Addieren', subtract: 'Subtrahieren', multiply: 'Multiplizieren' }
/**
 * What `setChannels` can read for one output channel. The defaults there are red, green, blue and
 * alpha in that order, so at first each channel takes its values from itself; those four keys have
 * to stay in this table.
 */
const SOURCES = {
  ...CHANNELS,
  alpha: 'Alpha',
  luminance: 'Luminanz',
  hue: 'Farbton',
  saturation: 'Sättigung',
}

/**
 * The generic `Name` keeps the literal, so `strength('amount', 'Stärke', 60)` is typed as the
 * parameter `amount` and not just as some string. Values run from 0 to 100 in steps of 1. The
 * recipes in `LUT_LOOK_FILTERS` take 0 to 1 instead, so the intensity of `lookTable` has to be
 * divided by 100 before it reaches them: 60 becomes 0.6.
 */
const strength = <Name extends string>(name: Name, label: string, value: number) =>
  percent(name, label, value, 'Anteil der neuen Farben')

/** Colour effects that only the CPU draws. */
export const toningEffects = [
  painted('tint', 'Einfärben', ['#0c4a6e', '#7dd3fc'], {
    category: 'color',
    description: 'Gibt dem ganzen Bild einen einzigen Farbton',
    tags: ['tint', 'einfärben', 'tönen', 'monochrom'],
    renderFn: 'applyTintEffect',
    parameters: [color('color', 'Farbe', '#4f8fd8', 'Farbton des Bildes'), strength('amount', 'Stärke', 60)],
  }),
  painted('duotone', 'Duplex', ['#312e81', '#fb7185'], {
    category: 'color',
    description: 'Druckt das Bild in zwei Farben',
    tags: ['duotone', 'duplex', 'zweifarbig'],
    parameters: [
      color('shadowColor', 'Schatten', '#1e1b4b', 'Farbe der dunklen Stellen'),
      color('highlightColor', 'Lichter', '#fda4af', 'Farbe der hellen Stellen'),
      strength('intensity', 'Intensität', 100),
    ],
  }),
  painted('toner', 'Fünffarbton', ['#134e4a', '#fdba74'], {
    category: 'color',
    description: 'Ersetzt die Helligkeitsstufen durch fünf Farben',
    tags: ['toner', 'fünf', 'tonwert', 'verlaufsumsetzung'],
    renderFn: 'applyCCToner',
    parameters: [
      color('darkest', 'Schwarz', '#04101c', 'Farbe der schwärzesten Stellen'),
      color('shadows', 'Schatten', '#12405a', 'Farbe der Schatten'),
      color('midtones', 'Mitteltöne', '#8a7f76', 'Farbe der Mitteltöne'),
      color('highlights', 'Lichter', '#e8b27a', 'Farbe der Lichter'),
      color('brightest', 'Weiß', '#fff6e5', 'Farbe der hellsten Stellen'),
    ],
  }),
  painted('photoFilter', 'Fotofilter', ['#ea580c', '#fed7aa'], {
    description: 'Wirkt wie farbiges Glas vor dem Objektiv',
    tags: ['photo', 'filter', 'fotofilter', 'warm', 'kalt'],
    parameters: [
      color('color', 'Farbe', '#ec8a00', 'Farbe des Glases'),
      percent('density', 'Dichte', 35, 'Wie stark das Glas gefärbt ist'),
      toggle('preserveLuminosity', 'Luminanz erhalten', true, 'Das Bild wird nicht dunkler'),
    ],
  }),
  painted('lookTable', 'Look', ['#0f766e', '#f59e0b'], {
    description: 'Gibt dem Bild einen fertigen Farblook',
    tags: ['look', 'lut', 'farblook', 'kino', 'vintage'],
    renderFn: 'applyLUT',
    parameters: [
      select('look', 'Look', 'cinematic', 'Der Farblook', LUT_LOOK_NAMES),
      strength('intensity', 'Intensität', 100),
    ],
  }),
  painted('colorFinesse', 'Schnelle Farbkorrektur', ['#1d4ed8', '#fbbf24'], {
    description: 'Weißabgleich, Kontrast, Schatten, Lichter und Dynamik in einem Schritt',
    tags: ['finesse', 'weißabgleich', 'temperatur', 'kontrast', 'dynamik'],
    parameters: [
      signed('temperature', 'Temperatur', 'Kälter oder wärmer'),
      signed('tint', 'Tönung', 'Grüner oder rötlicher'),
      signed('contrast', 'Kontrast', 'Stärkerer oder schwächerer Kontrast'),
      signed('shadows', 'Schatten', 'Dunkle Stellen aufhellen oder abdunkeln'),
      signed('highlights', 'Lichter', 'Helle Stellen aufhellen oder abdunkeln'),
      signed('vibrance', 'Dynamik', 'Kräftigt vor allem blasse Farben'),
    ],
  }),
  painted('selectiveColor', 'Selektive Farbkorrektur', ['#06b6d4', '#ec4899'], {
    description: 'Gibt einem Farbbereich mehr oder weniger Druckfarbe',
    tags: ['selective', 'color', 'selektiv', 'cyan', 'magenta', 'gelb'],
    parameters: [
      select('range', 'Farbbereich', 'reds', 'Welche Farben sich ändern', {
        reds: 'Rottöne',
        yellows: 'Gelbtöne',
        greens: 'Grüntöne',
        cyans: 'Cyantöne',
        blues: 'Blautöne',
        magentas: 'Magentatöne',
        whites: 'Weiß',
        neutrals: 'Grautöne',
        blacks: 'Schwarz',
      }),
      signed('cyan', 'Cyan', 'Mehr Cyan oder mehr Rot'),
      signed('magenta', 'Magenta', 'Mehr Magenta oder mehr Grün'),
      signed('yellow', 'Gelb', 'Mehr Gelb oder mehr Blau'),
      signed('black', 'Schwarz', 'Dunkler oder heller'),
    ],
  }),
  painted('threshold', 'Schwellenwert', ['#000000', '#ffffff'], {
    category: 'stylize',
    description: 'Macht aus dem Bild reines Schwarz und Weiß',
    tags: ['threshold', 'schwellenwert', 'schwarzweiß'],
    renderFn: 'applyCCThreshold',
    parameters: [
      slider('level', 'Schwelle', 128, [0, 255, 1], 'Was heller ist, wird weiß'),
      slider('softness', 'Weichheit', 0, [0, 127, 1], 'Breite des Übergangs'),
    ],
  }),
  painted('setChannels', 'Kanäle festlegen', ['#22c55e', '#3b82f6'], {
    category: 'channel',
    description: 'Wählt für jeden Kanal, woher seine Werte kommen',
    tags: ['set', 'channels', 'kanäle', 'alpha'],
    parameters: [
      select('redSource', 'Rot aus', 'red', 'Quelle des roten Kanals', SOURCES),
      select('greenSource', 'Grün aus', 'green', 'Quelle des grünen Kanals', SOURCES),
      select('blueSource', 'Blau aus', 'blue', 'Quelle des blauen Kanals', SOURCES),
      select('alphaSource', 'Alpha aus', 'alpha', 'Quelle der Deckkraft', SOURCES),
    ],
  }),
  painted('channelCombiner', 'Kanäle kombinieren', ['#dc2626', '#2563eb'], {
    category: 'channel',
    description: 'Verrechnet einen Farbkanal mit einem anderen',
    tags: ['channel', 'combiner', 'kanäle', 'kombinieren'],
    parameters: [
      select('fromChannel', 'Von', 'red', 'Kanal, der gelesen wird', CHANNELS),
      select('toChannel', 'Nach', 'green', 'Kanal, der sich ändert', CHANNELS),
      select('mode', 'Modus', 'copy', 'Wie die Kanäle verrechnet werden', SUMS),
    ],
  }),
  painted('compoundArithmetic', 'Clips verrechnen', ['#7c3aed', '#f472b6'], {
    category: 'channel',
    description: 'Rechnet mit den Farben eines anderen Clips',
    tags: ['compound', 'arithmetic', 'verrechnen', 'mischen'],
    parameters: [
      clipReference('secondSource', 'Zweiter Clip', 'Ohne ihn rechnet der Clip mit sich selbst'),
      select('operator', 'Rechenart', 'screen', 'Wie die Farben verrechnet werden', {
        ...SUMS,
        screen: 'Negativ multiplizieren',
        difference: 'Differenz',
        min: 'Dunkleres',
        max: 'Helleres',
      }),
      percent('blendWithOriginal', 'Mit Original mischen', 0, 'Anteil des alten Bildes'),
    ],
  }),
]
