import { select, slider } from '../parameters'
import { effectsOf } from '../shaded'

const { painted } = effectsOf('basic')

export const noiseReductionEffects = [
  painted({
    id: 'reduceNoise',
    displayName: 'Rauschen reduzieren',
    description: 'Beruhigt Helligkeits- und Farbrauschen, ohne Kanten zu verwischen',
    tags: ['noise', 'denoise', 'rauschen', 'entrauschen', 'iso'],
    parameters: [
      slider(
        'luminance',
        'Helligkeitsrauschen',
        50,
        [0, 100, 1],
        'Wie weit Helligkeitsrauschen verschwindet',
        {
          unit: '%',
        },
      ),
      slider('color', 'Farbrauschen', 100, [0, 100, 1], 'Wie weit Farbrauschen verschwindet', { unit: '%' }),
      slider('radius', 'Radius', 2, [1, 5, 1], 'Größe der Flecken, die verschwinden', { unit: 'px' }),
    ],
  }),
  painted({
    id: 'removeGrain',
    displayName: 'Korn entfernen',
    description: 'Entfernt Filmkorn gründlich und bewahrt Strukturen; braucht mehr Zeit',
    tags: ['grain', 'korn', 'filmkorn', 'denoise', 'rauschen', 'entrauschen'],
    parameters: [
      slider('strength', 'Stärke', 50, [0, 100, 1], 'Wie stark Korn verschwindet', { unit: '%' }),
      slider('patchSize', 'Mustergröße', 5, [3, 9, 2], 'Größe der Bildteile, die verglichen werden', {
        unit: 'px',
        keyframeable: false,
      }),
      slider('searchSize', 'Suchbereich', 11, [5, 15, 2], 'Umkreis, in dem Ähnliches gesucht wird', {
        unit: 'px',
        keyframeable: false,
      }),
    ],
  }),
  painted({
    id: 'median',
    displayName: 'Median',
    description: 'Entfernt einzelne Störpunkte und vereinfacht Flächen',
    tags: ['median', 'noise', 'störung', 'flecken', 'staub', 'glätten'],
    parameters: [
      slider('radius', 'Radius', 2, [0, 10, 1], 'Größe der Punkte, die verschwinden', { unit: 'px' }),
      select(
        'channels',
        'Kanäle',
        'rgb',
        [
          ['rgb', 'Farbe'],
          ['r', 'Rot'],
          ['g', 'Grün'],
          ['b', 'Blau'],
          ['alpha', 'Deckkraft'],
        ],
        'Welche Kanäle geglättet werden',
      ),
    ],
  }),
  painted({
    id: 'detailPreservingUpscale',
    displayName: 'Vergrößern mit Details',
    description: 'Vergrößert die Bildmitte und hält Kanten scharf',
    tags: ['upscale', 'vergrößern', 'hochskalieren', 'zoom', 'detail', 'schärfe'],
    parameters: [
      slider('scale', 'Größe', 150, [100, 400, 1], 'Vergrößerung', { unit: '%' }),
      slider('detail', 'Details', 50, [0, 100, 1], 'Schärfe nach dem Vergrößern', { unit: '%' }),
    ],
  }),
]
