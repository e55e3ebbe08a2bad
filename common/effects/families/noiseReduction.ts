/*
 * Declares clean-up effects that remove noise, grain or specks, plus an enlargement that keeps
 * edges sharp. Each entry is data only, pairing an id and label with the settings its renderer
 * reads, and all of them share the category 'basic'.
 */
import { select, slider, still } from '../parameters'
import { effectsOf, percent, pixels } from '../shaded'

const { painted } = effectsOf('basic')

/**
 * In removeGrain the step of 2 from an odd minimum yields only odd sizes, 3, 5, 7, 9 for the
 * pattern and 5 to 15 for the search, so a square of that width has a centre pixel; an even
 * minimum or a step of 1 would lose that. median uses its own short channel keys, r, g and b, not
 * the longer ones of the matte effects. The upscale begins at 100 %, so it never shrinks; at 150 %
 * two thirds of the width stays visible.
 */
export const noiseReductionEffects = [
  painted('reduceNoise', 'Rauschen reduzieren', ['#445566', '#778899'], {
    description: 'Beruhigt Helligkeits- und Farbrauschen, ohne Kanten zu verwischen',
    tags: ['noise', 'denoise', 'rauschen', 'entrauschen', 'iso'],
    parameters: [
      percent('luminance', 'Helligkeitsrauschen', 50, 'Wie weit Helligkeitsrauschen verschwindet'),
      percent('color', 'Farbrauschen', 100, 'Wie weit Farbrauschen verschwindet'),
      pixels('radius', 'Radius', 2, [1, 5], 'Größe der Flecken, die verschwinden'),
    ],
  }),
  painted('removeGrain', 'Korn entfernen', ['#556677', '#889aab'], {
    description: 'Entfernt Filmkorn gründlich und bewahrt Strukturen; braucht mehr Zeit',
    tags: ['grain', 'korn', 'filmkorn', 'denoise', 'rauschen', 'entrauschen'],
    parameters: [
      percent('strength', 'Stärke', 50, 'Wie stark Korn verschwindet'),
      still(pixels('patchSize', 'Mustergröße', 5, [3, 9, 2], 'Größe der Bildteile, die verglichen werden')),
      still(pixels('searchSize', 'Suchbereich', 11, [5, 15, 2], 'Umkreis, in dem Ähnliches gesucht wird')),
    ],
  }),
  painted('median', 'Median', ['#667788', '#99aabb'], {
    description: 'Entfernt einzelne Störpunkte und vereinfacht Flächen',
    tags: ['median', 'noise', 'störung', 'flecken', 'staub', 'glätten'],
    parameters: [
      pixels('radius', 'Radius', 2, [0, 10], 'Größe der Punkte, die verschwinden'),
      select('channels', 'Kanäle', 'rgb', 'Welche Kanäle geglättet werden', {
        rgb: 'Farbe',
        r: 'Rot',
        g: 'Grün',
        b: 'Blau',
        alpha: 'Deckkraft',
      }),
    ],
  }),
  painted('detailPreservingUpscale', 'Vergrößern mit Details', ['#448866', '#66bbaa'], {
    description: 'Vergrößert die Bildmitte und hält Kanten scharf',
    tags: ['upscale', 'vergrößern', 'hochskalieren', 'zoom', 'detail', 'schärfe'],
    parameters: [
      slider('scale', 'Größe', 150, [100, 400, 1], 'Vergrößerung', '%'),
      percent('detail', 'Details', 50, 'Schärfe nach dem Vergrößern'),
    ],
  }),
]
