/*
 * Describes the effects that bend or move the picture, each with its labels, search tags and
 * parameters. The entries hold no drawing code: `painted` gives them the warp category and the
 * name of the processor routine that does the work. Helpers such as `percent`, `pixels` and
 * `degrees` fix unit and step, while plain `slider` serves where a range or step does not fit
 * them.
 */
import { DIRECTIONS, select, slider, still, toggle } from '../parameters'
import { degrees, effectsOf, percent, pixels } from '../shaded'

/**
 * Hyphens vanish from the routine names and the letter after them becomes a capital: `mesh-warp`
 * gives `applyMeshWarp` and `optics-compensation` gives `applyOpticsCompensation`.
 */
const { painted } = effectsOf('warp')

/**
 * The last argument of `percent` lowers the minimum from 0 to -100, so `bend` can run both ways in
 * `arc` and `arch`. The corners of `bezier-warp` start at 0 or 100, from top left (0, 0) to bottom
 * right (100, 100), and their sliders cannot go beyond that. `gridSize` is `still`, so the number
 * of grid points holds for the whole clip while `amount` may be animated.
 */
export const warpEffects = [
  painted('liquify', 'Verflüssigen', ['#06b6d4', '#0e7490'], {
    description: 'Zieht das Bild weich zu seiner Mitte zusammen',
    tags: ['liquify', 'verflüssigen', 'warp', 'deform', 'organic'],
    parameters: [
      slider('amount', 'Stärke', 50, [0, 100, 1], 'Verflüssigungsstärke'),
      pixels('radius', 'Radius', 300, [10, 1000], 'Wie weit es um die Mitte reicht'),
    ],
  }),
  painted('mesh-warp', 'Gitterverzerrung', ['#14b8a6', '#0d9488'], {
    description: 'Verzerrung über ein frei deformierbares Gitter',
    tags: ['mesh', 'warp', 'gitter', 'verzerrung', 'grid', 'deform'],
    parameters: [
      still(slider('gridSize', 'Gittergröße', 4, [2, 10, 1], 'Anzahl der Gitterpunkte')),
      percent('amount', 'Stärke', 40, 'Verzerrungsstärke'),
    ],
  }),
  painted('bezier-warp', 'Bezier-Verzerrung', ['#2dd4bf', '#14b8a6'], {
    description: 'Verzerrung über Bezier-Eckpunkte für perspektivische Korrekturen',
    tags: ['bezier', 'warp', 'verzerrung', 'corner', 'perspective', 'pin'],
    parameters: [
      percent('topLeftX', 'Oben-Links X', 0, 'X-Position oben links'),
      percent('topLeftY', 'Oben-Links Y', 0, 'Y-Position oben links'),
      percent('topRightX', 'Oben-Rechts X', 100, 'X-Position oben rechts'),
      percent('topRightY', 'Oben-Rechts Y', 0, 'Y-Position oben rechts'),
      percent('bottomLeftX', 'Unten-Links X', 0, 'X-Position unten links'),
      percent('bottomLeftY', 'Unten-Links Y', 100, 'Y-Position unten links'),
      percent('bottomRightX', 'Unten-Rechts X', 100, 'X-Position unten rechts'),
      percent('bottomRightY', 'Unten-Rechts Y', 100, 'Y-Position unten rechts'),
    ],
  }),
  painted('optics-compensation', 'Optikkorrektur', ['#0891b2', '#0e7490'], {
    description: 'Korrigiert oder erzeugt Objektivverzerrung (Barrel/Pincushion)',
    tags: ['optics', 'compensation', 'optik', 'korrektur', 'barrel', 'pincushion', 'lens'],
    parameters: [
      slider('fieldOfView', 'Sichtfeld', 70, [10, 180, 1], 'Sichtfeld der Linse', '°'),
      toggle('reverse', 'Umkehren', false, 'Begradigt, was ein Weitwinkel gebogen hat'),
    ],
  }),
  painted('arc', 'Bogen', ['#6366f1', '#8b5cf6'], {
    description: 'Biegt das Bild entlang eines Kreisbogens',
    tags: ['arc', 'bogen', 'bend', 'curve', 'warp'],
    parameters: [
      percent('bend', 'Biegung', 25, 'Biegungsstärke', -100),
      select('direction', 'Richtung', 'horizontal', 'Biegungsrichtung', DIRECTIONS),
    ],
  }),
  painted('arch', 'Kantenwölbung', ['#7c3aed', '#a78bfa'], {
    description: 'Wölbt nur die oberen/unteren Kanten',
    tags: ['arch', 'wölbung', 'bend', 'edge', 'warp'],
    parameters: [
      percent('bend', 'Biegung', 40, 'Kantenbiegung', -100),
      select('direction', 'Richtung', 'horizontal', 'Biegungsrichtung', DIRECTIONS),
    ],
  }),
  painted('flag', 'Flagge', ['#ec4899', '#f472b6'], {
    description: 'Sinusförmige Welle wie eine wehende Flagge',
    tags: ['flag', 'flagge', 'wave', 'wind', 'warp', 'waving'],
    parameters: [
      percent('amplitude', 'Amplitude', 30, 'Wellenstärke'),
      slider('frequency', 'Frequenz', 3, [0.5, 10, 0.1], 'Wellenanzahl'),
      degrees('phase', 'Phase', 0, 'Wellenversatz'),
    ],
  }),
]
