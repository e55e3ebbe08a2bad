/*
 * Describes wipes and dissolves as effects whose progress is an ordinary slider from 0 to 100
 * percent, so animating that slider plays the transition. The two wipes are `drawn`, with a shader
 * and a processor routine; the block and blind effects are `painted`, by the processor alone.
 */
import { DIRECTIONS, point, select, slider } from '../parameters'
import { degrees, effectsOf, pixels } from '../shaded'

const { drawn, painted } = effectsOf('transition')

/**
 * Progress uses `slider` directly because `percent` is tied to steps of 1, and these move in steps
 * of 0.5. The parameter is called `completion` in `radialWipe` but `transition` in the other
 * three, so code that animates progress has to tell them apart. The feather of `radialWipe` is an
 * angle of up to 45 degrees, that of the others a width in pixels.
 */
export const wipeEffects = [
  drawn('linearWipe', 'Linearer Wischer', ['#1e293b', '#f8fafc'], {
    description: 'Richtungsabhängiges Alpha-Wischen',
    tags: ['linear', 'wipe', 'wischer', 'transition', 'reveal'],
    parameters: [
      degrees('angle', 'Winkel', 0, 'Wipe angle'),
      slider('transition', 'Übergang', 50, [0, 100, 0.5], 'Wipe completion', '%'),
      pixels('feather', 'Weichheit', 10, [0, 200], 'Edge feather'),
    ],
  }),
  drawn('radialWipe', 'Radialer Wischer', ['#334155', '#94a3b8'], {
    description: 'Uhrzeiger-Wischen um einen Mittelpunkt',
    tags: ['radial', 'wipe', 'clock', 'uhrzeiger', 'transition', 'reveal'],
    parameters: [
      degrees('startAngle', 'Startwinkel', 0, 'Start angle'),
      slider('completion', 'Übergang', 50, [0, 100, 0.5], 'Wipe completion', '%'),
      slider('feather', 'Weichheit', 5, [0, 45, 0.5], 'Edge feather', '°'),
      point('center', 'Zentrum', { x: 0.5, y: 0.5 }, 'Wipe center'),
    ],
  }),
  painted('blockDissolve', 'Blockauflösung', ['#4b5563', '#d1d5db'], {
    description: 'Pixelierte Auflösung mit zufälligen Blöcken',
    tags: ['block', 'dissolve', 'auflösung', 'pixel', 'transition'],
    parameters: [
      pixels('blockWidth', 'Blockbreite', 20, [2, 200], 'Block width'),
      pixels('blockHeight', 'Blockhöhe', 20, [2, 200], 'Block height'),
      slider('transition', 'Übergang', 50, [0, 100, 0.5], 'Dissolve completion', '%'),
      pixels('feather', 'Weichheit', 0, [0, 20, 0.5], 'Edge feather'),
    ],
  }),
  painted('venetianBlinds', 'Jalousie', ['#0f172a', '#e2e8f0'], {
    description: 'Streifenförmige Einblendung (horizontal oder vertikal)',
    tags: ['venetian', 'blinds', 'jalousie', 'strips', 'transition'],
    parameters: [
      select('direction', 'Richtung', 'horizontal', 'Blind direction', DIRECTIONS),
      pixels('width', 'Breite', 40, [5, 200], 'Blind width'),
      slider('transition', 'Übergang', 50, [0, 100, 0.5], 'Reveal completion', '%'),
      pixels('feather', 'Weichheit', 2, [0, 20, 0.5], 'Edge feather'),
    ],
  }),
]
