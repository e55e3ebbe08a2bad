/*
 * Lists the keying effects, which make parts of the picture transparent by colour, hue or
 * brightness, plus one that removes colour spill. Entries pair a key colour or threshold with
 * controls for tolerance and edge softness. Scales differ between them, so a setting can't be
 * copied from one key to another without converting it.
 */
import { color, select, slider } from '../parameters'
import { effectsOf, percent, pixels } from '../shaded'

/**
 * The chroma key is the one entry made with shaded, and the other four use drawn.
 */
const { drawn, shaded } = effectsOf('keying')

/**
 * Fixes name, label and description, leaving the starting colour to the caller. Three keys use it,
 * all with the same green. The spill suppressor calls color directly because its description
 * differs, but keeps the name 'keyColor'.
 */
const keyColor = (value: string) => color('keyColor', 'Key-Farbe', value, 'Farbe, die durchsichtig wird')

/**
 * The chroma key counts tolerance, softness and spill from 0 to 1, while the hue key uses percent,
 * so 0.4 in the first reads as 40 in the second. The luma key works on 0 to 255: threshold 128 is
 * about the middle, and its transition width ends at 128. Matte choke runs both ways, shrinking
 * above 0 and growing below. Matte contrast starts at 1 and can't reach 0. Output mode can show
 * the mask instead of the finished key, which helps when tuning the edge.
 */
export const colorKeyEffects = [
  shaded('ultraKey', 'Chroma-Key', ['#16a34a', '#bbf7d0'], {
    description: 'Stellt Personen vor Greenscreen frei, mit feinen Kanten',
    tags: ['chroma', 'key', 'greenscreen', 'bluescreen', 'freistellen', 'hintergrund'],
    parameters: [
      // Between painted screens and pure green, so that it keys both.
      keyColor('#0ad020'),
      slider('tolerance', 'Toleranz', 0.4, [0, 1, 0.01], 'Wie ähnlich Farben der Key-Farbe sein müssen'),
      slider('softness', 'Weichheit', 0.1, [0, 1, 0.01], 'Weiche Kante um die Person'),
      slider('spillSuppression', 'Farbstich mindern', 0.5, [0, 1, 0.01], 'Nimmt grünen Widerschein weg'),
      slider('matteChoke', 'Maske schrumpfen', 0, [-1, 1, 0.01], 'Negativ lässt sie wachsen'),
      slider('matteSoften', 'Maske weichzeichnen', 0, [0, 5, 0.1], 'Glättet die Kante'),
      slider('matteContrast', 'Maskenkontrast', 1, [0.1, 4, 0.05], 'Härtere oder weichere Übergänge'),
      select('outputMode', 'Ausgabe', 'composite', 'Was das Bild zeigt', {
        composite: 'Freigestellt',
        matte: 'Maske',
        alpha: 'Alpha-Kanal',
      }),
    ],
  }),
  drawn('keylight', 'Farbton-Key', ['#22c55e', '#14532d'], {
    description: 'Macht einen Farbton durchsichtig, gleich wie hell er ist',
    tags: ['key', 'greenscreen', 'farbton', 'freistellen', 'ausleuchtung'],
    parameters: [
      keyColor('#0ad020'),
      percent('tolerance', 'Toleranz', 40, 'Wie ähnlich Farben der Key-Farbe sein müssen'),
      percent('softness', 'Weichheit', 10, 'Weiche Kante der Auswahl'),
      percent('spillSuppression', 'Farbstich mindern', 50, 'Nimmt farbigen Widerschein weg'),
      pixels('edgeFeather', 'Kante weichzeichnen', 1, [0, 20, 1], 'Glättet den Rand der Maske'),
    ],
  }),
  drawn('colorKey', 'Farb-Key', ['#4ade80', '#fde047'], {
    description: 'Macht eine einzelne Farbe durchsichtig',
    tags: ['color', 'key', 'farbe', 'freistellen', 'transparent'],
    parameters: [
      keyColor('#0ad020'),
      percent('tolerance', 'Toleranz', 15, 'Wie ähnlich Farben der Key-Farbe sein müssen'),
      percent('edgeFeather', 'Weichheit', 2, 'Weiche Kante der Auswahl'),
      slider('edgeThin', 'Kante ausdünnen', 0, [0, 10, 0.1], 'Nimmt halb durchsichtige Ränder weg'),
    ],
  }),
  drawn('lumaKey', 'Luma-Key', ['#f8fafc', '#334155'], {
    description: 'Macht helle oder dunkle Stellen durchsichtig',
    tags: ['luma', 'key', 'helligkeit', 'freistellen', 'schwarz', 'weiß'],
    parameters: [
      select('keyType', 'Durchsichtig wird', 'key-out-brighter', 'Welche Seite der Schwelle verschwindet', {
        'key-out-brighter': 'Helles',
        'key-out-darker': 'Dunkles',
      }),
      slider('threshold', 'Schwelle', 128, [0, 255, 1], 'Helligkeit, an der die Grenze liegt'),
      slider('tolerance', 'Übergang', 30, [0, 128, 1], 'Breite des weichen Bereichs'),
      pixels('edgeFeather', 'Kante weichzeichnen', 2, [0, 20, 1], 'Glättet den Rand der Maske'),
    ],
  }),
  drawn('spill-suppressor', 'Farbstich entfernen', ['#86efac', '#d6d3d1'], {
    description: 'Bleicht die Key-Farbe aus. Für Haut und Haare gibt es „Hintergrundlicht entfernen“',
    tags: ['spill', 'suppressor', 'farbstich', 'widerschein', 'greenscreen'],
    parameters: [
      color('keyColor', 'Key-Farbe', '#00ff00', 'Farbe des Widerscheins'),
      percent('suppressAmount', 'Stärke', 50, 'Wie viel Farbe verschwindet'),
      percent('colorBalance', 'Farbausgleich', 50, 'Dreht diese Farben im Farbkreis weiter'),
    ],
  }),
]
