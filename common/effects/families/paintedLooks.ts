/*
 * Declares looks that redraw the picture as if by hand or in another material, along with two
 * colour disturbances for 360° footage. The entries only describe settings; several name their
 * render function outright through renderFn. Some settings scale another one in the same entry, so
 * changing a default or range can shift the result of its neighbour.
 */
import { slider, toggle } from '../parameters'
import { degrees, effectsOf, percent, pixels } from '../shaded'

/**
 * The two 360° entries replace 'stylize' with 'immersive', the category the panorama effects use.
 */
const { painted } = effectsOf('stylize')

/**
 * strokeLength is counted in brush widths, not pixels: 5 at a brush of 8 px gives strokes of 40
 * px, and doubling the brush doubles them to 80. In scatter, randomness is the share of amount
 * that applies, so 30 px at 50 % means 15 px. vr-chromatic-aberration works alike: radialFalloff
 * is the share of redShift, which may be negative to swap the direction of the colour fringes. The
 * parameter names differ from their labels there, so read the help text before reusing one.
 */
export const paintedLookEffects = [
  painted('brushStrokes', 'Pinselstriche', ['#996644', '#cc9966'], {
    description: 'Malt das Bild mit Pinselstrichen, die seinen Formen folgen',
    tags: ['brush', 'strokes', 'pinsel', 'striche', 'gemälde', 'malen', 'öl'],
    parameters: [
      pixels('brushSize', 'Pinselbreite', 8, [2, 40], 'Breite eines Strichs'),
      slider('strokeLength', 'Strichlänge', 5, [1, 20, 0.5], 'Länge eines Strichs in Pinselbreiten'),
      percent('sharpness', 'Deckkraft', 80, 'Wie wenig vom Bild unter der Farbe zu sehen ist'),
      degrees('angle', 'Drehung', 0, 'Dreht alle Striche gegen die Formen des Bildes'),
    ],
  }),
  painted('scatter', 'Streuen', ['#886644', '#bbaa88'], {
    description: 'Streut die Körner des Bildes wie Sand',
    tags: ['scatter', 'streuen', 'körner', 'sand', 'milchglas'],
    parameters: [
      pixels('amount', 'Streuung', 30, [0, 200], 'Wie weit Körner fliegen'),
      percent('randomness', 'Zufall', 50, 'Anteil der Streuung'),
      pixels('grain', 'Korngröße', 5, [1, 50], 'Breite eines Korns'),
    ],
  }),
  painted('find-edges', 'Farbstiftzeichnung', ['#f8fafc', '#475569'], {
    description: 'Zeichnet die Kanten in den Farben des Bildes nach',
    tags: ['find', 'edges', 'kanten', 'zeichnung', 'stift', 'skizze', 'kontur'],
    parameters: [
      percent('strength', 'Stärke', 100, 'Wie deutlich die Linien sind'),
      pixels('width', 'Linienbreite', 4, [1, 20], 'Breite der Linien'),
      toggle('invert', 'Auf Schwarz', false, 'Leuchtende Linien auf schwarzem Grund'),
    ],
  }),
  painted('cc-plastic', 'Plastik', ['#fda4af', '#9f1239'], {
    description: 'Macht aus dem Bild ein Relief aus glänzendem Kunststoff',
    tags: ['plastic', 'plastik', 'relief', 'glanz', 'kunststoff', 'prägen'],
    renderFn: 'applyCCPlastic',
    parameters: [
      percent('depth', 'Tiefe', 50, 'Höhe des Reliefs'),
      percent('smoothness', 'Glätte', 30, 'Glättet das Relief und schärft den Glanz'),
      degrees('lightAngle', 'Lichtwinkel', 135, 'Woher das Licht kommt'),
      percent('lightIntensity', 'Licht', 60, 'Stärke von Licht und Glanz'),
    ],
  }),
  painted('vr-chromatic-aberration', '360°-Farbsäume', ['#ef4444', '#22d3ee'], {
    category: 'immersive',
    description: 'Farbsäume für Rundumbilder, ohne Naht',
    tags: ['vr', '360', 'chromatic', 'aberration', 'farbsaum', 'panorama', 'rundum'],
    renderFn: 'applyVRChromaticAberration',
    parameters: [
      pixels('redShift', 'Versatz', 6, [-50, 50], 'Wie weit Rot und Blau auseinanderliegen'),
      percent('radialFalloff', 'Stärke', 100, 'Anteil des Versatzes'),
    ],
  }),
  painted('vr-digital-glitch', '360°-Bildstörung', ['#14b8a6', '#be123c'], {
    category: 'immersive',
    description: 'Springende Streifen und Farbfehler für Rundumbilder, ohne Naht',
    tags: ['vr', '360', 'glitch', 'digital', 'störung', 'panorama', 'rundum'],
    renderFn: 'applyVRDigitalGlitch',
    parameters: [
      percent('intensity', 'Intensität', 30, 'Stärke aller Störungen'),
      pixels('colorSeparation', 'Farbtrennung', 20, [0, 100], 'Wie weit die Farben auseinanderliegen'),
    ],
  }),
]
