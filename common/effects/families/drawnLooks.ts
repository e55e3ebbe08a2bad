/*
 * Builds the catalogue entries for looks that redraw or simplify a picture, with the labels,
 * hints, search tags and ranges that describe them. The parameter helpers run first, and their
 * results go into the options of a builder, which returns one entry for the exported array.
 * Nothing is rendered here; the array is put together once, when the module loads.
 */
import { color, slider, toggle } from '../parameters'
import { degrees, effectsOf, percent, pixels } from '../shaded'

/**
 * Both builders come from one call, so 'stylize' is named in a single place for the whole list.
 */
const { drawn, shaded } = effectsOf('stylize')

/**
 * Six posterize levels per channel allow 6 × 6 × 6 = 216 colours, and the minimum of 2 still
 * leaves 8. Positive shadow offsets point right and down, so the defaults of 10 and 10 put the
 * shadow at the lower right, outside the shape that casts it; dropShadow is the one entry here
 * with isAround.
 */
export const drawnLookEffects = [
  drawn('halftone', 'Halbton', ['#171717', '#525252'], {
    description: 'Schwarze Punkte auf Weiß wie im Zeitungsdruck',
    tags: ['halftone', 'halbton', 'raster', 'druck', 'zeitung', 'comic'],
    parameters: [
      pixels('dotSize', 'Punktgröße', 8, [2, 60], 'Abstand der Punkte'),
      degrees('angle', 'Winkel', 45, 'Drehung des Rasters'),
    ],
  }),
  drawn('edgeDetect', 'Kanten finden', ['#ffffff', '#000000'], {
    description: 'Zeigt nur die Umrisse im Bild',
    tags: ['edge', 'detect', 'kanten', 'umriss', 'kontur', 'zeichnung'],
    parameters: [
      percent('threshold', 'Schwelle', 15, 'Kleinere Werte zeigen mehr Kanten'),
      toggle('invert', 'Umkehren', false, 'Schwarze Linien auf Weiß'),
    ],
  }),
  shaded('posterize', 'Tontrennung', ['#8b5cf6', '#a78bfa'], {
    description: 'Verringert die Zahl der Farbstufen wie auf einem Plakat',
    tags: ['posterize', 'tontrennung', 'plakat', 'stufen', 'popart'],
    parameters: [slider('levels', 'Stufen', 6, [2, 32, 1], 'Farbstufen in jedem Kanal')],
  }),
  drawn('dropShadow', 'Schlagschatten', ['#1e293b', '#334155'], {
    description: 'Wirft einen weichen Schatten hinter Titel, Bilder im Bild und Freigestelltes',
    tags: ['drop', 'shadow', 'schatten', 'schlagschatten', 'tiefe'],
    isAround: true,
    parameters: [
      pixels('offsetX', 'Versatz X', 10, [-200, 200], 'Wie weit der Schatten rechts liegt'),
      pixels('offsetY', 'Versatz Y', 10, [-200, 200], 'Wie weit der Schatten tiefer liegt'),
      pixels('blur', 'Weichheit', 25, [0, 100], 'Wie weich der Schatten ausläuft'),
      color('color', 'Farbe', '#000000', 'Farbe des Schattens'),
      percent('opacity', 'Deckkraft', 60, 'Wie dicht der Schatten ist'),
    ],
  }),
]
