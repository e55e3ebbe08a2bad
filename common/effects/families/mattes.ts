import { clipReference, color, select, slider, toggle } from '../parameters'
import { EFFECT_THUMBNAILS, thumbnailGradient } from '../swatches'
import type { EffectDefinition } from '../types'

const COLOUR_CHANNELS: [value: string, label: string][] = [
  ['luminance', 'Helligkeit'],
  ['red', 'Rot'],
  ['green', 'Grün'],
  ['blue', 'Blau'],
]

export const matteKeyEffects: EffectDefinition[] = [
  {
    id: 'extract',
    displayName: 'Extrahieren',
    category: 'keying',
    description: 'Macht die dunklen Werte eines Kanals durchsichtig',
    thumbnail: thumbnailGradient('#0f172a', '#cbd5e1'),
    tags: ['extract', 'extrahieren', 'kanal', 'freistellen', 'key'],
    renderFn: 'applyExtract',
    gpuAccelerated: false,
    parameters: [
      select('channel', 'Kanal', 'luminance', COLOUR_CHANNELS, 'Kanal, der entscheidet'),
      slider('blackPoint', 'Schwarzpunkt', 60, [0, 255, 1], 'Bis hierher ist alles durchsichtig'),
      slider('whitePoint', 'Weißpunkt', 160, [0, 255, 1], 'Ab hier bleibt alles stehen'),
      slider('softness', 'Weichheit', 0, [0, 100, 1], 'Verbreitert den Übergang'),
    ],
  },
  {
    id: 'differenceMatte',
    displayName: 'Differenz-Matte',
    category: 'keying',
    description: 'Stellt frei, was sich von einem Bild der leeren Szene unterscheidet',
    thumbnail: thumbnailGradient('#0c4a6e', '#f59e0b'),
    tags: ['difference', 'differenz', 'matte', 'hintergrund', 'freistellen', 'key'],
    renderFn: 'applyDifferenceMatte',
    gpuAccelerated: false,
    parameters: [
      clipReference('referenceLayer', 'Leere Szene', 'Ebene mit dem Hintergrund allein'),
      slider('tolerance', 'Toleranz', 10, [0, 100, 1], 'Wie ähnlich der Hintergrund sein muss', {
        unit: '%',
      }),
      slider('softness', 'Weichheit', 10, [0, 100, 1], 'Weiche Kante der Auswahl', { unit: '%' }),
    ],
  },
  {
    id: 'setMatte',
    displayName: 'Matte festlegen',
    category: 'matte',
    description: 'Nimmt die Deckkraft aus der Helligkeit oder einem Kanal einer Ebene',
    thumbnail: thumbnailGradient('#111827', '#e5e7eb'),
    tags: ['set', 'matte', 'maske', 'alpha', 'ebene', 'luma'],
    renderFn: 'applySetMatte',
    gpuAccelerated: false,
    parameters: [
      clipReference('matteLayer', 'Ebene', 'Ebene, die als Maske dient; ohne Auswahl der Clip selbst'),
      select(
        'channel',
        'Kanal',
        'luminance',
        [...COLOUR_CHANNELS, ['alpha', 'Deckkraft']],
        'Woraus die Deckkraft wird',
      ),
      toggle('invert', 'Umkehren', false, 'Vertauscht deckend und durchsichtig'),
      slider('offsetX', 'Versatz X', 0, [-500, 500, 1], 'Waagerechte Lage der Maske', { unit: 'px' }),
      slider('offsetY', 'Versatz Y', 0, [-500, 500, 1], 'Senkrechte Lage der Maske', { unit: 'px' }),
    ],
  },
  {
    id: 'depth-matte',
    displayName: 'Tiefen-Matte',
    category: 'matte',
    description: 'Blendet die Nähe aus, nach der Tiefe des Clips im Raum',
    thumbnail: thumbnailGradient('#020617', '#94a3b8'),
    tags: ['depth', 'tiefe', 'matte', 'entfernung', '3d'],
    renderFn: 'applyDepthMatte',
    readsDepth: true,
    gpuAccelerated: false,
    parameters: [
      slider('nearPlane', 'Nah', 0, [0, 5000, 10], 'Vorderes Ende der Tiefe'),
      slider('farPlane', 'Fern', 1000, [0, 5000, 10], 'Hinteres Ende der Tiefe'),
      slider('feather', 'Weichheit', 50, [1, 1000, 1], 'Breite des Übergangs'),
      slider('layerDepth', 'Ebenentiefe', 1000, [0, 5000, 10], 'Gilt, solange der Clip flach im Bild liegt'),
      toggle('invert', 'Umkehren', false, 'Blendet die Ferne aus statt der Nähe'),
    ],
  },
  {
    id: 'innerKey',
    displayName: 'Innere Kante',
    category: 'keying',
    description: 'Trägt den Rand einer Freistellung weich ab',
    thumbnail: EFFECT_THUMBNAILS.innerKey!,
    tags: ['inner', 'key', 'kante', 'rand', 'schrumpfen', 'matte'],
    renderFn: 'applyInnerKey',
    gpuAccelerated: false,
    parameters: [
      slider('shrinkAmount', 'Abtrag', 3, [0, 50, 0.5], 'Breite des abgetragenen Rands', { unit: 'px' }),
      slider('softness', 'Weichheit', 50, [0, 100, 1], 'Anteil, der weich ausläuft', { unit: '%' }),
    ],
  },
  {
    id: 'outerKey',
    displayName: 'Äußere Kante',
    category: 'keying',
    description: 'Ersetzt durchscheinenden Hintergrund am Rand einer Freistellung',
    thumbnail: EFFECT_THUMBNAILS.outerKey!,
    tags: ['outer', 'key', 'kante', 'rand', 'spill', 'matte'],
    renderFn: 'applyOuterKey',
    gpuAccelerated: false,
    parameters: [
      slider('radius', 'Radius', 5, [1, 50, 1], 'Umkreis, aus dem neue Farbe kommt', { unit: 'px' }),
      slider('aggressiveness', 'Stärke', 50, [0, 100, 1], 'Wie weit der Rand ersetzt wird', { unit: '%' }),
      color('spillColor', 'Hintergrund', '#00ff00', 'Farbe, die durchscheint'),
    ],
  },
]
