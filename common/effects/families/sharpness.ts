/*
 * Declares the basic blur and sharpen effects, with the two blurs sharing one radius declaration.
 */
import { effectsOf, percent, pixels } from '../shaded'

const { drawn, shaded } = effectsOf('basic')

/**
 * One object sits in both parameter lists, so a change to its default or range affects both blurs.
 * It must stand above the array, which reads it while being built. sharpen has its own radius of
 * 0.5 to 5.
 */
const radius = pixels('radius', 'Radius', 15, [0, 100], 'Wie weit die Farben ineinanderlaufen')

export const sharpnessEffects = [
  drawn('blur', 'Weichzeichnen', ['#6366f1', '#8b5cf6'], {
    description: 'Macht das Bild unscharf',
    tags: ['blur', 'unschärfe', 'weich', 'verwischen'],
    parameters: [radius],
  }),
  shaded('gaussianBlur', 'Gaußscher Weichzeichner', ['#6366f1', '#c7d2fe'], {
    category: 'stylize',
    description: 'Gleichmäßige, weiche Unschärfe',
    tags: ['gaussian', 'blur', 'gauß', 'unschärfe', 'weich'],
    renderFn: 'applyBlur',
    parameters: [radius],
  }),
  drawn('sharpen', 'Schärfen', ['#06b6d4', '#0891b2'], {
    description: 'Hebt Kanten und feine Strukturen hervor',
    tags: ['sharpen', 'schärfe', 'scharf', 'details'],
    parameters: [
      percent('amount', 'Stärke', 50, 'Wie stark Kanten hervortreten'),
      pixels('radius', 'Radius', 1, [0.5, 5, 0.1], 'Breite der betonten Kanten'),
    ],
  }),
]
