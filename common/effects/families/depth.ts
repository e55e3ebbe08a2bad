/*
 * Lists two effects that depend on distance, fog and depth of field. Both set readsDepth and name
 * their renderFn.
 */
import { color, slider } from '../parameters'
import { effectsOf, percent, pixels } from '../shaded'

/**
 * Depth of field sets its own category, 'basic', while fog gives none.
 */
const { painted } = effectsOf('atmosphere')

/**
 * Stands in for distance while the clip lies flat. Fog passes 1100, halfway between its start at
 * 200 and end at 2000: (1100 - 200) / 1800 = 0.5. Depth of field passes 0, which is 500 away from
 * its default focus.
 */
const layerDepth = (value: number) =>
  slider('layerDepth', 'Ebenentiefe', value, [0, 5000, 10], 'Gilt, solange der Clip flach im Bild liegt')

/** What happens to a picture by its distance. */
export const depthEffects = [
  painted('fog-3d', 'Tiefennebel', ['#334155', '#e2e8f0'], {
    description: 'Lässt die Ferne im Nebel verschwinden',
    tags: ['fog', 'nebel', 'dunst', 'tiefe', 'ferne', '3d'],
    renderFn: 'applyFog3D',
    readsDepth: true,
    parameters: [
      color('fogColor', 'Farbe', '#c8d0d8', 'Farbe des Nebels'),
      slider('fogNear', 'Beginn', 200, [0, 5000, 10], 'Bis hierher ist die Luft klar'),
      slider('fogFar', 'Ende', 2000, [0, 5000, 10], 'Ab hier ist der Nebel am dichtesten'),
      percent('fogDensity', 'Dichte', 80, 'Wie viel der dichteste Nebel verdeckt'),
      layerDepth(1100),
    ],
  }),
  painted('dof-3d', 'Schärfentiefe', ['#0f172a', '#7dd3fc'], {
    category: 'basic',
    description: 'Zeichnet weich, was vor oder hinter dem Fokus liegt',
    tags: ['depth of field', 'schärfentiefe', 'fokus', 'unschärfe', 'bokeh', 'tiefe', '3d'],
    renderFn: 'applyDOF3D',
    readsDepth: true,
    parameters: [
      slider('focalDistance', 'Fokus', 500, [0, 5000, 10], 'Entfernung, die scharf ist'),
      percent('aperture', 'Blende', 50, 'Wie schnell die Unschärfe zunimmt'),
      pixels('maxBlur', 'Größte Unschärfe', 10, [0, 50, 0.5], 'Mehr wird nichts weichgezeichnet'),
      layerDepth(0),
    ],
  }),
]
