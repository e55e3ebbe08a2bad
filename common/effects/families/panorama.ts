/*
 * Declares effects for 360° footage that smooth, sharpen or turn the whole sphere, each entry
 * naming its render function and leaving the category at 'immersive'.
 */
import { slider } from '../parameters'
import { effectsOf, percent, pixels } from '../shaded'

const { painted } = effectsOf('immersive')

/**
 * Sharpening uses a slider with '%' because it runs to 200. The rotation spells out its limits
 * too: pan covers a full turn, with -180 and 180 facing the same way, while tilt stops at 90
 * either side, straight up or down.
 */
export const panoramaEffects = [
  painted('vr-denoise', '360°-Rauschminderung', ['#0f766e', '#5eead4'], {
    description: 'Entrauscht Rundumbilder ohne sichtbare Naht',
    tags: ['vr', '360', 'denoise', 'rauschen', 'panorama', 'rundum'],
    renderFn: 'applyVRDeNoise',
    parameters: [percent('strength', 'Stärke', 50, 'Stärke der Glättung')],
  }),
  painted('vr-sharpen', '360°-Schärfen', ['#155e75', '#67e8f9'], {
    description: 'Schärft Rundumbilder',
    tags: ['vr', '360', 'sharpen', 'schärfen', 'panorama', 'rundum'],
    renderFn: 'applyVRSharpen',
    parameters: [
      slider('amount', 'Stärke', 50, [0, 200, 1], 'Stärke der Schärfung', '%'),
      pixels('radius', 'Radius', 1, [1, 10], 'Breite der Kanten, die schärfer werden'),
    ],
  }),
  painted('vr-rotate-sphere', '360°-Drehung', ['#134e4a', '#2dd4bf'], {
    description: 'Dreht die Blickrichtung eines Rundumbilds',
    tags: ['vr', '360', 'rotate', 'drehen', 'schwenken', 'neigen', 'panorama', 'rundum'],
    renderFn: 'applyVRRotateSphere',
    parameters: [
      slider('pan', 'Schwenk', 45, [-180, 180, 0.5], 'Drehung zur Seite', '°'),
      slider('tilt', 'Neigung', 0, [-90, 90, 0.5], 'Drehung nach oben oder unten', '°'),
    ],
  }),
]
