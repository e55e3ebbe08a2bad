/*
 * Declares transitions that reveal or hide a clip through an opening, along a gradient or card by
 * card. None of them runs by itself: progress is an ordinary parameter, so the movement comes from
 * changing that value over time. The defaults of 50 show each wipe partway through.
 */
import { select, slider, still, toggle } from '../parameters'
import { degrees, effectsOf, percent } from '../shaded'

const { painted } = effectsOf('transition')

/**
 * irisWipe measures progress by the size of its opening, up to 200 %, while the other two use a
 * transition from 0 to 100. In gradientWipe the angle matters only for the linear gradient, and
 * invert makes the clip appear instead of vanish. cardWipe keeps columns and rows still, since a
 * new grid would cut the clip into different cards mid-turn; the defaults give 12 × 8 = 96 cards,
 * and 1 × 1 turns the clip as one.
 */
export const shapeWipeEffects = [
  painted('irisWipe', 'Irisblende', ['#020617', '#fef3c7'], {
    description: 'Zeigt den Clip durch eine Öffnung, die wächst oder sich schließt',
    tags: ['iris', 'wipe', 'blende', 'kreis', 'stern', 'raute', 'übergang'],
    parameters: [
      slider('radius', 'Öffnung', 50, [0, 200, 0.5], 'Größe der Öffnung', '%'),
      percent('centerX', 'Mitte X', 50, 'Waagerechte Lage der Öffnung'),
      percent('centerY', 'Mitte Y', 50, 'Senkrechte Lage der Öffnung'),
      select('shape', 'Form', 'circle', 'Form der Öffnung', {
        circle: 'Kreis',
        diamond: 'Raute',
        star: 'Stern',
      }),
    ],
  }),
  painted('gradientWipe', 'Verlaufswischer', ['#000000', '#f1f5f9'], {
    description: 'Lässt den Clip entlang eines Verlaufs verschwinden oder erscheinen',
    tags: ['gradient', 'wipe', 'verlauf', 'wischer', 'spirale', 'übergang'],
    parameters: [
      slider('transition', 'Übergang', 50, [0, 100, 0.5], 'Fortschritt', '%'),
      percent('softness', 'Weichheit', 10, 'Breite der weichen Kante'),
      select('gradientType', 'Verlauf', 'linear', 'Form des Verlaufs', {
        linear: 'Linear',
        radial: 'Kreisförmig',
        diamond: 'Raute',
        spiral: 'Spirale',
      }),
      degrees('angle', 'Winkel', 0, 'Richtung des linearen Verlaufs'),
      toggle('invert', 'Einblenden', false, 'Lässt den Clip erscheinen statt verschwinden'),
    ],
  }),
  painted('cardWipe', 'Kartenwischer', ['#312e81', '#c7d2fe'], {
    description: 'Teilt den Clip in Karten, die sich nacheinander wegdrehen',
    tags: ['card', 'wipe', 'karten', 'drehen', 'übergang', '3d'],
    parameters: [
      slider('transition', 'Übergang', 50, [0, 100, 0.5], 'Fortschritt', '%'),
      still(slider('columns', 'Spalten', 12, [1, 40, 1], 'Karten nebeneinander')),
      still(slider('rows', 'Zeilen', 8, [1, 30, 1], 'Karten übereinander')),
      select('order', 'Reihenfolge', 'right', 'Welche Karten sich zuerst drehen', {
        right: 'Nach rechts',
        left: 'Nach links',
        down: 'Nach unten',
        up: 'Nach oben',
        random: 'Zufällig',
      }),
    ],
  }),
]
