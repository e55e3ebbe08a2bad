import { select, slider } from '../parameters'
import { EFFECT_THUMBNAILS } from '../swatches'
import type { EffectDefinition } from '../types'

export const noiseReductionEffects: EffectDefinition[] = [
  {
    id: 'reduceNoise',
    displayName: 'Rauschen reduzieren',
    category: 'basic',
    description: 'Beruhigt Helligkeits- und Farbrauschen, ohne Kanten zu verwischen',
    thumbnail: EFFECT_THUMBNAILS.reduceNoise!,
    tags: ['noise', 'denoise', 'rauschen', 'entrauschen', 'iso'],
    renderFn: 'applyReduceNoise',
    gpuAccelerated: false,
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
  },
  {
    id: 'removeGrain',
    displayName: 'Korn entfernen',
    category: 'basic',
    description: 'Entfernt Filmkorn gründlich und bewahrt Strukturen; braucht mehr Zeit',
    thumbnail: EFFECT_THUMBNAILS.removeGrain!,
    tags: ['grain', 'korn', 'filmkorn', 'denoise', 'rauschen', 'entrauschen'],
    renderFn: 'applyRemoveGrain',
    gpuAccelerated: false,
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
  },
  {
    id: 'median',
    displayName: 'Median',
    category: 'basic',
    description: 'Entfernt einzelne Störpunkte und vereinfacht Flächen',
    thumbnail: EFFECT_THUMBNAILS.median!,
    tags: ['median', 'noise', 'störung', 'flecken', 'staub', 'glätten'],
    renderFn: 'applyMedian',
    gpuAccelerated: false,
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
  },
  {
    id: 'detailPreservingUpscale',
    displayName: 'Vergrößern mit Details',
    category: 'basic',
    description: 'Vergrößert die Bildmitte und hält Kanten scharf',
    thumbnail: EFFECT_THUMBNAILS.detailPreservingUpscale!,
    tags: ['upscale', 'vergrößern', 'hochskalieren', 'zoom', 'detail', 'schärfe'],
    renderFn: 'applyDetailPreservingUpscale',
    gpuAccelerated: false,
    parameters: [
      slider('scale', 'Größe', 150, [100, 400, 1], 'Vergrößerung', { unit: '%' }),
      slider('detail', 'Details', 50, [0, 100, 1], 'Schärfe nach dem Vergrößern', { unit: '%' }),
    ],
  },
]
