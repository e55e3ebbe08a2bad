/*
 * Describes effects that look like faulty lenses, signals, tapes or coarse pixels. The options
 * hold what a user sees and searches for, and the numeric helpers add keys, defaults and limits.
 * Two builders from one call turn them into entries of a single exported array. Keys are what
 * identify an effect or a parameter, so a label can be reworded without touching them.
 */
import { slider } from '../parameters'
import { degrees, effectsOf, percent, pixels } from '../shaded'

/**
 * The group is 'glitch' for both builders; pixelate alone passes another category, 'stylize'.
 */
const { drawn, shaded } = effectsOf('glitch')

/**
 * Offsets of chromaticAberration are signed and scaled by intensity, so 6 px at 50 percent shifts
 * by 3 px. rgbSplit instead takes a distance from 0 up and an angle, which is why its amount needs
 * no negative range. The key 'rgbSplit' is used twice, as an effect and as a parameter of
 * glitchScanlines; the two are independent. renderFn is spelled out for rgbSplit and vhs because
 * their function names write the abbreviations in capitals.
 */
export const glitchEffects = [
  drawn('chromaticAberration', 'Chromatische Aberration', ['#ef4444', '#3b82f6'], {
    description: 'Farbsäume wie von einem einfachen Objektiv',
    tags: ['chromatic', 'aberration', 'farbsaum', 'rgb', 'linse'],
    parameters: [
      pixels('offsetX', 'Versatz X', 6, [-50, 50], 'Waagerechter Versatz von Rot und Blau'),
      pixels('offsetY', 'Versatz Y', 0, [-50, 50], 'Senkrechter Versatz von Rot und Blau'),
      percent('intensity', 'Intensität', 100, 'Anteil des Versatzes'),
    ],
  }),
  shaded('rgbSplit', 'RGB-Versatz', ['#ef4444', '#22c55e'], {
    description: 'Schiebt Rot und Blau in entgegengesetzte Richtungen',
    tags: ['rgb', 'split', 'versatz', 'kanal', 'glitch'],
    renderFn: 'applyRGBSplit',
    parameters: [
      pixels('amount', 'Versatz', 10, [0, 100], 'Wie weit die Farben auseinanderliegen'),
      degrees('angle', 'Winkel', 0, 'Richtung des Versatzes'),
    ],
  }),
  drawn('glitchScanlines', 'Glitch-Zeilen', ['#10b981', '#059669'], {
    description: 'Zitternde, versetzte Bildzeilen mit Farbfehlern',
    tags: ['glitch', 'scanlines', 'zeilen', 'störung', 'digital'],
    parameters: [
      percent('intensity', 'Intensität', 50, 'Stärke aller Störungen'),
      slider('scanlineGap', 'Zeilenabstand', 8, [1, 20, 1], 'In welchem Abstand Zeilen gestört sind'),
      percent('scanlineOpacity', 'Deckkraft der Zeilen', 30, 'Wie dunkel die gestörten Zeilen sind'),
      pixels('displacement', 'Versatz', 60, [0, 100], 'Wie weit gestörte Zeilen springen'),
      pixels('rgbSplit', 'RGB-Versatz', 12, [0, 50], 'Wie weit die Farben auseinanderliegen'),
    ],
  }),
  shaded('vhs', 'VHS', ['#7c2d12', '#92400e'], {
    description: 'Bild von einer alten Videokassette, mit Rauschen und verlaufenen Farben',
    tags: ['vhs', 'video', 'kassette', 'retro', 'analog', 'achtziger'],
    renderFn: 'applyVHS',
    parameters: [
      percent('distortion', 'Verzerrung', 50, 'Wie stark Zeilen zittern und dunkler werden'),
      percent('noiseIntensity', 'Rauschen', 50, 'Stärke des Bildrauschens'),
      percent('colorBleed', 'Farbverlauf', 80, 'Wie weit Farben zur Seite laufen'),
      percent('trackingError', 'Spurfehler', 20, 'Wie oft Streifen zur Seite springen'),
    ],
  }),
  drawn('pixelate', 'Verpixeln', ['#f43f5e', '#fb7185'], {
    category: 'stylize',
    description: 'Löst das Bild in große Quadrate auf',
    tags: ['pixelate', 'pixel', 'mosaik', 'zensur', 'unkenntlich'],
    parameters: [percent('amount', 'Stärke', 20, 'Größe der Quadrate')],
  }),
]
