/*
 * Builds one flat table of blend modes, keyed by mode name, from groups that are written out
 * separately and spread together. A name that stood in two groups would keep only the later label
 * and group.
 */
import { mapValues } from '@/common/basics'

/**
 * Stamps the group's heading on each label: `hue: 'Farbton'` in 'Farbe' becomes `hue: { label:
 * 'Farbton', group: 'Farbe' }`.
 */
const inGroup = <Name extends string>(group: string, labels: Readonly<Record<Name, string>>) =>
  mapValues(labels, (label) => ({ label, group }))

/** How a clip can mix with what lies below it. */
export const BLEND_MODES = {
  ...inGroup('Standard', {
    normal: 'Normal',
    dissolve: 'Auflösen',
    'dancing-dissolve': 'Auflösen, bewegt',
  }),
  ...inGroup('Abdunkeln', {
    darken: 'Abdunkeln',
    multiply: 'Multiplizieren',
    'color-burn': 'Farbig nachbelichten',
    'classic-color-burn': 'Farbig nachbelichten (klassisch)',
    'linear-burn': 'Linear nachbelichten',
  }),
  ...inGroup('Aufhellen', {
    lighten: 'Aufhellen',
    screen: 'Negativ multiplizieren',
    'color-dodge': 'Farbig abwedeln',
    'classic-color-dodge': 'Farbig abwedeln (klassisch)',
    'linear-dodge': 'Linear abwedeln',
    add: 'Addieren',
  }),
  ...inGroup('Kontrast', {
    overlay: 'Ineinanderkopieren',
    'soft-light': 'Weiches Licht',
    'hard-light': 'Hartes Licht',
    'vivid-light': 'Strahlendes Licht',
    'linear-light': 'Lineares Licht',
    'pin-light': 'Lichtpunkte',
    'hard-mix': 'Hart mischen',
  }),
  ...inGroup('Vergleich', {
    difference: 'Differenz',
    exclusion: 'Ausschluss',
  }),
  ...inGroup('Farbe', {
    hue: 'Farbton',
    saturation: 'Sättigung',
    color: 'Farbe',
    luminosity: 'Luminanz',
  }),
  ...inGroup('Ausschneiden', {
    'stencil-alpha': 'Schablone',
    'stencil-luma': 'Schablone (Helligkeit)',
    'silhouette-alpha': 'Silhouette',
    'silhouette-luma': 'Silhouette (Helligkeit)',
  }),
}

/**
 * Follows the table's keys, so renaming one changes this type too. Clips hold `blendMode` as a
 * plain string, which the compiler doesn't check against these names.
 */
export type BlendModeName = keyof typeof BLEND_MODES
