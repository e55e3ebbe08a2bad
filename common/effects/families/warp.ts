import { select, slider, toggle } from '../parameters'
import { effectsOf } from '../shaded'

const { painted } = effectsOf('warp')

export const warpEffects = [
  painted({
    id: 'liquify',
    displayName: 'Verflüssigen',
    description: 'Zieht das Bild weich zu seiner Mitte zusammen',
    swatch: ['#06b6d4', '#0e7490'],
    tags: ['liquify', 'verflüssigen', 'warp', 'deform', 'organic'],
    parameters: [
      slider('amount', 'Stärke', 50, [0, 100, 1], 'Verflüssigungsstärke'),
      slider('radius', 'Radius', 300, [10, 1000, 1], 'Wie weit es um die Mitte reicht', { unit: 'px' }),
    ],
  }),
  painted({
    id: 'mesh-warp',
    displayName: 'Gitterverzerrung',
    description: 'Verzerrung über ein frei deformierbares Gitter',
    swatch: ['#14b8a6', '#0d9488'],
    tags: ['mesh', 'warp', 'gitter', 'verzerrung', 'grid', 'deform'],
    parameters: [
      slider('gridSize', 'Gittergröße', 4, [2, 10, 1], 'Anzahl der Gitterpunkte', { keyframeable: false }),
      slider('amount', 'Stärke', 40, [0, 100, 1], 'Verzerrungsstärke', { unit: '%' }),
    ],
  }),
  painted({
    id: 'bezier-warp',
    displayName: 'Bezier-Verzerrung',
    description: 'Verzerrung über Bezier-Eckpunkte für perspektivische Korrekturen',
    swatch: ['#2dd4bf', '#14b8a6'],
    tags: ['bezier', 'warp', 'verzerrung', 'corner', 'perspective', 'pin'],
    parameters: [
      slider('topLeftX', 'Oben-Links X', 0, [0, 100, 1], 'X-Position oben links', { unit: '%' }),
      slider('topLeftY', 'Oben-Links Y', 0, [0, 100, 1], 'Y-Position oben links', { unit: '%' }),
      slider('topRightX', 'Oben-Rechts X', 100, [0, 100, 1], 'X-Position oben rechts', { unit: '%' }),
      slider('topRightY', 'Oben-Rechts Y', 0, [0, 100, 1], 'Y-Position oben rechts', { unit: '%' }),
      slider('bottomLeftX', 'Unten-Links X', 0, [0, 100, 1], 'X-Position unten links', { unit: '%' }),
      slider('bottomLeftY', 'Unten-Links Y', 100, [0, 100, 1], 'Y-Position unten links', { unit: '%' }),
      slider('bottomRightX', 'Unten-Rechts X', 100, [0, 100, 1], 'X-Position unten rechts', { unit: '%' }),
      slider('bottomRightY', 'Unten-Rechts Y', 100, [0, 100, 1], 'Y-Position unten rechts', { unit: '%' }),
    ],
  }),
  painted({
    id: 'optics-compensation',
    displayName: 'Optikkorrektur',
    description: 'Korrigiert oder erzeugt Objektivverzerrung (Barrel/Pincushion)',
    swatch: ['#0891b2', '#0e7490'],
    tags: ['optics', 'compensation', 'optik', 'korrektur', 'barrel', 'pincushion', 'lens'],
    parameters: [
      slider('fieldOfView', 'Sichtfeld', 70, [10, 180, 1], 'Sichtfeld der Linse', { unit: '°' }),
      toggle('reverse', 'Umkehren', false, 'Begradigt, was ein Weitwinkel gebogen hat'),
    ],
  }),
  painted({
    id: 'arc',
    displayName: 'Bogen',
    description: 'Biegt das Bild entlang eines Kreisbogens',
    swatch: ['#6366f1', '#8b5cf6'],
    tags: ['arc', 'bogen', 'bend', 'curve', 'warp'],
    parameters: [
      slider('bend', 'Biegung', 25, [-100, 100, 1], 'Biegungsstärke', { unit: '%' }),
      select(
        'direction',
        'Richtung',
        'horizontal',
        [
          ['horizontal', 'Horizontal'],
          ['vertical', 'Vertikal'],
        ],
        'Biegungsrichtung',
      ),
    ],
  }),
  painted({
    id: 'arch',
    displayName: 'Kantenwölbung',
    description: 'Wölbt nur die oberen/unteren Kanten',
    swatch: ['#7c3aed', '#a78bfa'],
    tags: ['arch', 'wölbung', 'bend', 'edge', 'warp'],
    parameters: [
      slider('bend', 'Biegung', 40, [-100, 100, 1], 'Kantenbiegung', { unit: '%' }),
      select(
        'direction',
        'Richtung',
        'horizontal',
        [
          ['horizontal', 'Horizontal'],
          ['vertical', 'Vertikal'],
        ],
        'Biegungsrichtung',
      ),
    ],
  }),
  painted({
    id: 'flag',
    displayName: 'Flagge',
    description: 'Sinusförmige Welle wie eine wehende Flagge',
    swatch: ['#ec4899', '#f472b6'],
    tags: ['flag', 'flagge', 'wave', 'wind', 'warp', 'waving'],
    parameters: [
      slider('amplitude', 'Amplitude', 30, [0, 100, 1], 'Wellenstärke', { unit: '%' }),
      slider('frequency', 'Frequenz', 3, [0.5, 10, 0.1], 'Wellenanzahl'),
      slider('phase', 'Phase', 0, [0, 360, 1], 'Wellenversatz', { unit: '°' }),
    ],
  }),
]
