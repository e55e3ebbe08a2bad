/*
 * Describes two particle emitters whose controls for birth and flight have the same keys, labels
 * and limits but different defaults. Two local functions make those shared controls, and spreading
 * their results into a parameter list keeps both emitters in step. What is particular to one
 * emitter, such as a floor or a movable source, is written directly in its entry.
 */
import { color, slider, still, toggle, withPast } from '../parameters'
import { degrees, effectsOf, percent, pixels } from '../shaded'

/**
 * Both entries name their renderFn, because an id such as 'particle-systems' does not spell out
 * 'applyCCParticleSystemsII'.
 */
const { painted } = effectsOf('simulation')

/**
 * Rate times lifetime is roughly how many particles are alive at once: 60 × 4 = 240 and 40 × 2.5 =
 * 100 for the defaults below, and 200 × 10 = 2000 at the upper limits. Raising either limit raises
 * that load.
 */
const births = (rate: number, seconds: number) => [
  withPast(slider('birthRate', 'Rate', rate, [0, 200, 0.1], 'Neue Partikel pro Sekunde', '/s')),
  withPast(slider('longevity', 'Lebensdauer', seconds, [0.1, 10, 0.1], 'Wie lange ein Partikel lebt', 's')),
]

/**
 * The hint for the direction comes in as an argument because the two emitters count angles from
 * different zero points: up is 270 in the first and 0 in the second. Spread is half the cone, so
 * 30 opens it 60 degrees wide. Negative gravity pulls upwards.
 */
const flight = (velocity: number, gravity: number, direction: number, from: string, spread: number) => [
  withPast(slider('velocity', 'Tempo', velocity, [0, 2000, 1], 'Anfangsgeschwindigkeit', 'px/s')),
  withPast(
    slider('gravity', 'Schwerkraft', gravity, [-1000, 1000, 1], 'Zieht die Partikel nach unten', 'px/s²'),
  ),
  withPast(degrees('direction', 'Richtung', direction, from)),
  withPast(slider('spread', 'Streuung', spread, [0, 180, 1], 'Halbe Breite des Kegels', '°')),
]

/**
 * withPast wraps what decides a particle's birth and path, while sizes, opacities, colours and the
 * floor stay bare, and the seed is wrapped in still. The source position is a fraction from 0 to
 * 1, unlike floorY, which is a percentage. In plain ballistics, 500 px/s upwards against 400 px/s²
 * turns around after 1.25 s and is 1200 px below its start after 4 s.
 */
export const emitterEffects = [
  painted('cc-particle-world', 'Lichtfontäne', ['#fef08a', '#c2410c'], {
    description: 'Weiche Lichter, die aus der Mitte sprühen und auf einen Boden fallen können',
    tags: ['particle', 'partikel', 'fontäne', 'funken', 'feuerwerk', 'licht', 'sprühen'],
    renderFn: 'applyCCParticleWorld',
    parameters: [
      // Long enough to reach the floor.
      ...births(60, 4),
      ...flight(500, 400, 270, '0 ist rechts, 90 unten, 270 oben', 30),
      pixels('particleSize', 'Größe', 12, [1, 50], 'Radius der Lichter'),
      percent('opacity', 'Deckkraft', 100, 'Helligkeit der Lichter'),
      toggle('floor', 'Boden', false, 'Ob die Lichter auf einem Boden liegen bleiben'),
      percent('floorY', 'Höhe des Bodens', 90, '0 ist der obere Rand, 100 der untere'),
      color('color', 'Farbe am Anfang', '#fff1b8', 'Farbe junger Lichter'),
      color('deathColor', 'Farbe am Ende', '#ff4400', 'Farbe alter Lichter'),
    ],
  }),
  painted('particle-systems', 'Partikelsystem', ['#f0abfc', '#3730a3'], {
    description: 'Partikel von einem Punkt aus, die Größe, Farbe und Deckkraft ändern',
    tags: ['particle', 'system', 'partikel', 'konfetti', 'blasen', 'rauch', 'emitter'],
    renderFn: 'applyCCParticleSystemsII',
    parameters: [
      withPast(slider('producerX', 'Quelle X', 0.5, [0, 1, 0.01], 'Waagerechte Lage der Quelle')),
      withPast(slider('producerY', 'Quelle Y', 0.8, [0, 1, 0.01], 'Senkrechte Lage der Quelle')),
      withPast(
        pixels('producerRadius', 'Größe der Quelle', 20, [0, 1000], 'Radius, in dem Partikel entstehen'),
      ),
      ...births(40, 2.5),
      ...flight(450, 250, 0, '0 ist oben, 90 rechts', 25),
      withPast(slider('resistance', 'Luftwiderstand', 20, [0, 500, 1], 'Wie stark die Luft bremst', '%')),
      pixels('birthSize', 'Größe am Anfang', 10, [0, 100], 'Radius junger Partikel'),
      pixels('deathSize', 'Größe am Ende', 3, [0, 100], 'Radius alter Partikel'),
      percent('birthOpacity', 'Deckkraft am Anfang', 100, 'Wie dicht junge Partikel sind'),
      percent('deathOpacity', 'Deckkraft am Ende', 0, 'Wie dicht alte Partikel sind'),
      color('birthColor', 'Farbe am Anfang', '#ffffff', 'Farbe junger Partikel'),
      color('deathColor', 'Farbe am Ende', '#7c3aed', 'Farbe alter Partikel'),
      still(slider('seed', 'Zufallswert', 42, [0, 9999, 1], 'Ein anderer Wert gibt andere Partikel')),
    ],
  }),
]
