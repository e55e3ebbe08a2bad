/*
 * Holds the tables from which LookSection draws its controls, keyed by parameter name. The table
 * in which a key stands decides whether it becomes a slider, a menu, a checkbox or a color field.
 * Looks that share a key also share its label and range.
 */
import { choicesOf } from '@/ui/shell/kit'

/**
 * LookSection takes the entries apart by position, so their order must not change.
 */
type Range = [label: string, min: number, max: number, step: number, unit?: string]

/**
 * Passed to the slider as they stand: `zoom` runs from 1 to 1.5 in steps of 0.01. The initial
 * value comes from the look's defaults.
 */
export const LOOK_NUMBERS: Readonly<Record<string, Range>> = {
  intensity: ['Stärke', 0, 1, 0.01],
  speed: ['Tempo', 0, 3, 0.05],
  flashRate: ['Blitze', 0, 2, 0.05],
  glitchRate: ['Störungen', 0, 3, 0.05],
  rgbSplit: ['Farbversatz', 0, 2, 0.05],
  noiseAmount: ['Rauschen', 0, 1, 0.01],
  threshold: ['Schwelle', 0, 1, 0.01],
  blur: ['Weichheit', 0, 60, 1, 'px'],
  samples: ['Bilder', 1, 10, 1],
  offset: ['Versatz', 0, 30, 1, 'px'],
  pulseSpeed: ['Puls', 0, 3, 0.05],
  angle: ['Winkel', -90, 90, 1, '°'],
  width: ['Breite', 2, 50, 1, '%'],
  blurPx: ['Unschärfe', 0, 30, 1, 'px'],
  bokehIntensity: ['Lichter', 0, 1, 0.01],
  driftSpeed: ['Drift', 0, 2, 0.05],
  warmth: ['Wärme', 0, 1, 0.01],
  dust: ['Staub', 0, 1, 0.01],
  vignette: ['Vignette', 0, 1, 0.01],
  jitter: ['Zittern', 0, 3, 0.05],
  zoom: ['Zoom', 1, 1.5, 0.01],
  tilt: ['Neigung', 0, 10, 0.1, '°'],
  sweepSpeed: ['Tempo', 0.05, 2, 0.05],
  flareRate: ['Blendenflecke', 0, 2, 0.05],
  peak: ['Stärke', 0, 1, 0.01],
  rate: ['Schläge', 0.1, 3, 0.1],
  duty: ['Dauer eines Schlags', 0, 1, 0.05],
  amount: ['Menge', 0, 3, 0.05],
  sliceCount: ['Streifen', 1, 20, 1],
  shakeIntensity: ['Wackeln', 0, 2, 0.05],
  flashIntensity: ['Blitz', 0, 1, 0.01],
  hueShift: ['Farbton', 0, 360, 1, '°'],
  size: ['Größe', 0.2, 4, 0.05],
  opacity: ['Deckkraft', 0, 1, 0.01],
  blinkPerS: ['Blinken in der Sekunde', 0, 20, 0.5],
  blinkLow: ['Dunkelste Stelle', 0, 1, 0.01],
  perS: ['Schläge in der Sekunde', 1, 20, 0.5],
  low: ['Restlicht', 0, 1, 0.01],
}

/**
 * Asked last, after numbers, choices and switches.
 */
export const LOOK_COLORS: Readonly<Record<string, string>> = {
  color: 'Farbe',
  secondaryColor: 'Zweite Farbe',
  glowColor: 'Leuchtfarbe',
}

/**
 * The keys of the options are the values that are stored, so a default of `right` belongs to "Nach
 * rechts".
 */
export const LOOK_CHOICES: Readonly<
  Record<string, { label: string; options: ReturnType<typeof choicesOf> }>
> = {
  direction: {
    label: 'Richtung',
    options: choicesOf({ right: 'Nach rechts', left: 'Nach links' }),
  },
  ease: {
    label: 'Abklingen',
    options: choicesOf({ fast: 'Schnell', slow: 'Langsam' }),
  },
}

/**
 * The text is the label of the checkbox.
 */
export const LOOK_SWITCHES: Readonly<Record<string, string>> = { animate: 'Bewegt' }
