/*
 * Lists the grading effects: balance, colour wheels, hue curves, a secondary qualifier, two- and
 * three-colour mapping and keeping a single colour. Parameters come from shared helpers, and
 * hueCurve adds a local one for curves with twelve knots at zero. It fills a new array on each
 * call, so the four curves using it don't share their starting values. Its type parameter keeps
 * the name as a literal type instead of widening it to string.
 */
import { color, curve, select, slider, still, toggle } from '../parameters'
import { degrees, effectsOf, percent } from '../shaded'

/**
 * The first four entries, from colour balance to the HSL secondary, are made with drawn. The three
 * that map or keep colours, tintMap, tritone and leaveColor, are made with painted. All of them
 * share the 'color-correction' argument, so an entry moved to another family's list would pick up
 * that family's argument instead.
 */
const { drawn, painted } = effectsOf('color-correction')

/** Flat, with a knot every 30 degrees. */
const hueCurve = <Name extends string>(name: Name, label: string, description: string) =>
  curve(name, label, Array<number>(12).fill(0), description)

/**
 * Colour wheels are neutral at lift 0 and gamma and gain 1. The shadow limit stops at 0.5 where
 * the highlight limit begins, so the two can't cross. By the curve descriptions, a hueVsSat knot
 * of 0.5 multiplies saturation by 1.5, -1 removes it, and a hueVsHue knot of 0.5 turns hue by 90
 * degrees. The knots of lumaVsSat lie across luma, so the 30-degree spacing doesn't apply there.
 * The HSL ranges are half widths: saturation 50 with 100 covers the full scale, so at first hue
 * alone narrows the selection, to 30 degrees either side of 0.
 */
export const colorCorrectionEffects = [
  drawn('colorBalance', 'Farbbalance', ['#ec4899', '#8b5cf6'], {
    description: 'Farbverschiebung für Schatten, Mitteltöne und Lichter',
    tags: ['color', 'balance', 'farbbalance', 'shadows', 'midtones', 'highlights'],
    parameters: [
      slider('shadowR', 'Schatten R', 0, [-100, 100, 1], 'Shadow red shift'),
      slider('shadowG', 'Schatten G', 0, [-100, 100, 1], 'Shadow green shift'),
      slider('shadowB', 'Schatten B', 0, [-100, 100, 1], 'Shadow blue shift'),
      slider('midR', 'Mitten R', 0, [-100, 100, 1], 'Midtone red shift'),
      slider('midG', 'Mitten G', 0, [-100, 100, 1], 'Midtone green shift'),
      slider('midB', 'Mitten B', 0, [-100, 100, 1], 'Midtone blue shift'),
      slider('highlightR', 'Lichter R', 0, [-100, 100, 1], 'Highlight red shift'),
      slider('highlightG', 'Lichter G', 0, [-100, 100, 1], 'Highlight green shift'),
      slider('highlightB', 'Lichter B', 0, [-100, 100, 1], 'Highlight blue shift'),
    ],
  }),
  drawn('liftGammaGain', 'Farbräder', ['#0e7490', '#f97316'], {
    description: 'Lift/Gamma/Gain — Farbräder für Tiefen, Mitten und Lichter',
    tags: ['lift', 'gamma', 'gain', 'farbräder', 'color wheels', 'tiefen', 'mitten', 'lichter', 'grading'],
    parameters: [
      curve('lift', 'Tiefen', [0, 0, 0], 'RGB-Versatz der Tiefen (-1 bis 1)'),
      curve('gamma', 'Mitten', [1, 1, 1], 'RGB-Gamma der Mitten (1 = neutral)'),
      curve('gain', 'Lichter', [1, 1, 1], 'RGB-Verstärkung der Lichter (1 = neutral)'),
      still(slider('shadowWidth', 'Tiefenbereich', 0.33, [0.1, 0.5, 0.01], 'Obergrenze der Tiefen (Luma)')),
      still(
        slider('highlightStart', 'Lichterbereich', 0.67, [0.5, 0.9, 0.01], 'Untergrenze der Lichter (Luma)'),
      ),
    ],
  }),
  drawn('hueCurves', 'Farbtonkurven', ['#ef4444', '#06b6d4'], {
    description: 'Farbton vs. Sättigung, Farbton vs. Farbton, Farbton vs. Luma und Luma vs. Sättigung',
    tags: ['hue', 'curves', 'farbton', 'kurven', 'hue vs sat', 'luma vs sat', 'grading'],
    parameters: [
      hueCurve('hueVsSat', 'Farbton vs. Sättigung', '12 Knoten (alle 30°), -1 bis 1: Sättigung × (1 + Wert)'),
      hueCurve('hueVsHue', 'Farbton vs. Farbton', '12 Knoten, -1 bis 1: Farbtonverschiebung ±180°'),
      hueCurve('hueVsLuma', 'Farbton vs. Luma', '12 Knoten, -1 bis 1: Helligkeit ±0,5 × Sättigung'),
      hueCurve('lumaVsSat', 'Luma vs. Sättigung', '12 Knoten über Luma 0–1: Sättigung × (1 + Wert)'),
    ],
  }),
  drawn('hslSecondary', 'HSL-Sekundär', ['#22c55e', '#a855f7'], {
    description: 'Farbbereich nach Farbton/Sättigung/Luma eingrenzen und nur dort korrigieren',
    tags: ['hsl', 'secondary', 'sekundär', 'qualifier', 'key', 'selective', 'grading'],
    parameters: [
      degrees('centerHue', 'Farbton', 0, 'Mitte des Farbtonbereichs'),
      slider('hueRange', 'Farbtonbreite', 30, [0, 180, 1], 'Halbe Breite des Farbtonbereichs', '°'),
      percent('centerSat', 'Sättigung', 50, 'Mitte des Sättigungsbereichs'),
      percent('satRange', 'Sättigungsbreite', 100, 'Halbe Breite des Sättigungsbereichs'),
      percent('centerLum', 'Luma', 50, 'Mitte des Luma-Bereichs'),
      percent('lumRange', 'Luma-Breite', 100, 'Halbe Breite des Luma-Bereichs'),
      slider('soften', 'Weichheit', 20, [0, 100, 1], 'Weiche Kante der Auswahl'),
      toggle('invert', 'Umkehren', false, 'Auswahl umkehren'),
      toggle('showMask', 'Maske anzeigen', false, 'Auswahl als Graustufenmaske zeigen'),
      degrees('hueShift', 'Farbton verschieben', 0, 'Farbtonverschiebung in der Auswahl', -180),
      slider('saturation', 'Sättigung (Korrektur)', 0, [-100, 100, 1], 'Sättigung in der Auswahl'),
      slider('lightness', 'Helligkeit (Korrektur)', 0, [-100, 100, 1], 'Helligkeit in der Auswahl'),
    ],
  }),
  painted('tintMap', 'Zweifarbton', ['#1e293b', '#fef3c7'], {
    description: 'Bildet Luminanz auf einen Zweifarbverlauf ab',
    tags: ['tint', 'map', 'zweifarbton', 'duotone', 'luminance'],
    parameters: [
      color('mapBlack', 'Dunkle Töne', '#000000', 'Color for dark values'),
      color('mapWhite', 'Helle Töne', '#ffffff', 'Color for bright values'),
      percent('amount', 'Stärke', 100, 'Blend amount'),
    ],
  }),
  painted('tritone', 'Dreifarbton', ['#be185d', '#7c3aed'], {
    description: 'Drei-Zonen-Tonwertabbildung (Schatten, Mitten, Lichter)',
    tags: ['tritone', 'dreifarbton', 'three', 'tone', 'shadows', 'highlights'],
    parameters: [
      color('shadows', 'Schatten', '#000000', 'Shadow color'),
      color('midtones', 'Mitteltöne', '#888888', 'Midtone color'),
      color('highlights', 'Lichter', '#ffffff', 'Highlight color'),
      percent('blend', 'Mischung', 100, 'Blend with original'),
    ],
  }),
  painted('leaveColor', 'Farbe belassen', ['#dc2626', '#6b7280'], {
    description: 'Entsättigt alles außer der Zielfarbe',
    tags: ['leave', 'color', 'farbe', 'selective', 'desaturate', 'isolate'],
    parameters: [
      color('targetColor', 'Zielfarbe', '#ff0000', 'Color to keep'),
      slider('tolerance', 'Toleranz', 30, [0, 180, 1], 'Hue tolerance', '°'),
      slider('edgeSoftness', 'Kantenschärfe', 20, [1, 90, 1], 'Edge softness', '°'),
      select('matchMode', 'Modus', 'hsl', 'Color matching mode', { hsl: 'HSL', rgb: 'RGB' }),
    ],
  }),
]
