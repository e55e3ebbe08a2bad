/*
 * Declares effects that change a clip's opacity, some by keying against a colour channel or a
 * background picture, others by borrowing a matte or treating the edge of an existing cut-out.
 * Nothing is computed here: each painted call ties an id, a German label and two colours to a
 * description, search tags and parameter declarations. Parameters hold a name, a default, a range
 * and help text, so the list is data for whatever renders or lists effects. The channel names are
 * shared by two entries, which keeps their menus in step.
 */
import { clipReference, color, select, slider, toggle } from '../parameters'
import { effectsOf, percent, pixels } from '../shaded'

/**
 * 'keying' is the category entries get unless they carry their own; setMatte and depth-matte do,
 * with 'matte'.
 */
const { painted } = effectsOf('keying')

/**
 * The keys are the stored values and the German words only labels, so renaming a key breaks the
 * 'luminance' default used twice below. setMatte spreads this map into a new object and appends
 * alpha, so that extra choice does not appear in extract.
 */
const COLOUR_CHANNELS = {
  luminance: 'Helligkeit',
  red: 'Rot',
  green: 'Grün',
  blue: 'Blau',
}

/**
 * In extract both points run over 0 to 255 independently; with 60 and 160 a channel value of 110
 * lies halfway through the transition. depth-matte alone sets readsDepth, and its layerDepth
 * counts only while the clip lies flat. Its feather starts at 1, so the slider cannot ask for a
 * zero-width transition, unlike the softness settings, which may be 0.
 */
export const matteKeyEffects = [
  painted('extract', 'Extrahieren', ['#0f172a', '#cbd5e1'], {
    description: 'Macht die dunklen Werte eines Kanals durchsichtig',
    tags: ['extract', 'extrahieren', 'kanal', 'freistellen', 'key'],
    parameters: [
      select('channel', 'Kanal', 'luminance', 'Kanal, der entscheidet', COLOUR_CHANNELS),
      slider('blackPoint', 'Schwarzpunkt', 60, [0, 255, 1], 'Bis hierher ist alles durchsichtig'),
      slider('whitePoint', 'Weißpunkt', 160, [0, 255, 1], 'Ab hier bleibt alles stehen'),
      slider('softness', 'Weichheit', 0, [0, 100, 1], 'Verbreitert den Übergang'),
    ],
  }),
  painted('differenceMatte', 'Differenz-Matte', ['#0c4a6e', '#f59e0b'], {
    description: 'Stellt frei, was sich von einem Bild der leeren Szene unterscheidet',
    tags: ['difference', 'differenz', 'matte', 'hintergrund', 'freistellen', 'key'],
    parameters: [
      clipReference('referenceLayer', 'Leere Szene', 'Ebene mit dem Hintergrund allein'),
      percent('tolerance', 'Toleranz', 10, 'Wie ähnlich der Hintergrund sein muss'),
      percent('softness', 'Weichheit', 10, 'Weiche Kante der Auswahl'),
    ],
  }),
  painted('setMatte', 'Matte festlegen', ['#111827', '#e5e7eb'], {
    category: 'matte',
    description: 'Nimmt die Deckkraft aus der Helligkeit oder einem Kanal einer Ebene',
    tags: ['set', 'matte', 'maske', 'alpha', 'ebene', 'luma'],
    parameters: [
      clipReference('matteLayer', 'Ebene', 'Ebene, die als Maske dient; ohne Auswahl der Clip selbst'),
      select('channel', 'Kanal', 'luminance', 'Woraus die Deckkraft wird', {
        ...COLOUR_CHANNELS,
        alpha: 'Deckkraft',
      }),
      toggle('invert', 'Umkehren', false, 'Vertauscht deckend und durchsichtig'),
      pixels('offsetX', 'Versatz X', 0, [-500, 500], 'Waagerechte Lage der Maske'),
      pixels('offsetY', 'Versatz Y', 0, [-500, 500], 'Senkrechte Lage der Maske'),
    ],
  }),
  painted('depth-matte', 'Tiefen-Matte', ['#020617', '#94a3b8'], {
    category: 'matte',
    description: 'Blendet die Nähe aus, nach der Tiefe des Clips im Raum',
    tags: ['depth', 'tiefe', 'matte', 'entfernung', '3d'],
    readsDepth: true,
    parameters: [
      slider('nearPlane', 'Nah', 0, [0, 5000, 10], 'Vorderes Ende der Tiefe'),
      slider('farPlane', 'Fern', 1000, [0, 5000, 10], 'Hinteres Ende der Tiefe'),
      slider('feather', 'Weichheit', 50, [1, 1000, 1], 'Breite des Übergangs'),
      slider('layerDepth', 'Ebenentiefe', 1000, [0, 5000, 10], 'Gilt, solange der Clip flach im Bild liegt'),
      toggle('invert', 'Umkehren', false, 'Blendet die Ferne aus statt der Nähe'),
    ],
  }),
  painted('innerKey', 'Innere Kante', ['#335566', '#558899'], {
    description: 'Trägt den Rand einer Freistellung weich ab',
    tags: ['inner', 'key', 'kante', 'rand', 'schrumpfen', 'matte'],
    parameters: [
      pixels('shrinkAmount', 'Abtrag', 3, [0, 50, 0.5], 'Breite des abgetragenen Rands'),
      percent('softness', 'Weichheit', 50, 'Anteil, der weich ausläuft'),
    ],
  }),
  painted('outerKey', 'Äußere Kante', ['#336655', '#559988'], {
    description: 'Ersetzt durchscheinenden Hintergrund am Rand einer Freistellung',
    tags: ['outer', 'key', 'kante', 'rand', 'spill', 'matte'],
    parameters: [
      pixels('radius', 'Radius', 5, [1, 50], 'Umkreis, aus dem neue Farbe kommt'),
      percent('aggressiveness', 'Stärke', 50, 'Wie weit der Rand ersetzt wird'),
      color('spillColor', 'Hintergrund', '#00ff00', 'Farbe, die durchscheint'),
    ],
  }),
]
