/*
 * Lists effects that move pixels by a map, a glass relief, tiling or stabilisation data. All four
 * are built with painted, and most of their parameters are visible controls. The stabiliser also
 * carries silent ones, which have a name and a starting value but no label or range.
 */
import { clipReference, select, silent, slider, toggle } from '../parameters'
import { effectsOf, pixels } from '../shaded'

/**
 * Shares its argument with the bends and distort families, which keep their own lists.
 */
const { painted } = effectsOf('distort')

/**
 * Displacement takes its horizontal way from the map's red and its vertical way from green, and
 * both may be negative to reverse direction. Here 'wrap' is the name of the select and also one of
 * its options. Tile sizes are percentages, so 50 by 50 fits two tiles across and two down. The
 * stabiliser's underscored names start at 0 or null, so whatever reads them has to cope with null.
 */
export const displaceEffects = [
  painted('displacementMap', 'Versetzen nach Karte', ['#7f1d1d', '#16a34a'], {
    description: 'Versetzt Pixel nach den Farben einer anderen Ebene',
    tags: ['displacement', 'map', 'versetzen', 'verschiebung', 'karte', 'verzerren'],
    parameters: [
      clipReference('mapLayer', 'Karte', 'Ebene, deren Farben versetzen; ohne Auswahl der Clip selbst'),
      pixels('hAmount', 'Waagerecht', 30, [-200, 200], 'Weg nach dem Rot der Karte'),
      pixels('vAmount', 'Senkrecht', 30, [-200, 200], 'Weg nach dem Grün der Karte'),
      select('wrap', 'Ränder', 'repeat', 'Was von außerhalb des Bildes kommt', {
        repeat: 'Randpixel wiederholen',
        wrap: 'Gegenüber fortsetzen',
      }),
    ],
  }),
  painted('cc-glass', 'Glas', ['#a5f3fc', '#0e7490'], {
    description: 'Sieht das Bild durch Glas mit dem Relief seiner Helligkeit',
    tags: ['glass', 'glas', 'relief', 'brechung'],
    renderFn: 'applyCCGlass',
    parameters: [
      slider('bumpHeight', 'Relief', 100, [-400, 400, 1], 'Höhe des Reliefs'),
      pixels('softness', 'Weichheit', 6, [0, 30], 'Glättet das Relief'),
      slider('displacement', 'Brechung', 50, [0, 200, 1], 'Wie stark das Glas bricht', '%'),
    ],
  }),
  painted('motion-tile', 'Kacheln', ['#0369a1', '#7dd3fc'], {
    description: 'Füllt das Bild mit Kopien seiner selbst',
    tags: ['tile', 'kacheln', 'wiederholen', 'spiegeln', 'mirror', 'repeat'],
    parameters: [
      slider('tileWidth', 'Kachelbreite', 50, [5, 200, 1], 'Breite einer Kachel', '%'),
      slider('tileHeight', 'Kachelhöhe', 50, [5, 200, 1], 'Höhe einer Kachel', '%'),
      pixels('offsetX', 'Versatz X', 0, [-2000, 2000], 'Waagerechte Verschiebung'),
      pixels('offsetY', 'Versatz Y', 0, [-2000, 2000], 'Senkrechte Verschiebung'),
      toggle('mirror', 'Spiegeln', true, 'Spiegelt jede zweite Kachel, damit Ränder zusammenpassen'),
    ],
  }),
  painted('warpStabilizer', 'Stabilisierung', ['#334155', '#38bdf8'], {
    description: 'Gleicht Verwacklungen aus, die die Analyse in den Clip-Einstellungen gefunden hat',
    tags: ['stabilizer', 'stabilisieren', 'verwackelt', 'ruhig', 'warp'],
    parameters: [
      select(
        'borders',
        'Ränder',
        'stabilize-crop',
        'Ob das Bild so weit vergrößert wird, dass keine Ränder zu sehen sind',
        {
          'stabilize-crop': 'Zuschneiden',
          stabilize: 'Zeigen',
        },
      ),
      silent('_clipDuration', 0),
      silent('_stabilizationCorrections', null),
      silent('_stabilizationKeyframes', null),
    ],
  }),
]
