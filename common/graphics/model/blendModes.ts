/**
 * Holds the blend modes with their German labels and the groups they are sorted into. The list is
 * the single source: the BlendMode type is derived from its ids, and isBlendMode searches the same
 * list at run time, so a new entry extends both at once. The group names form a closed set that
 * the compiler checks on both sides, in the list and in the labels.
 */
type BlendGroup =
  'normal' | 'darken' | 'lighten' | 'contrast' | 'difference' | 'color' | 'stencil' | 'utility'

/**
 * The record is keyed by BlendGroup, so a group added to the type without a label here doesn't
 * compile, and neither does a label for an unknown group.
 */
export const BLEND_GROUP_LABELS: Readonly<Record<BlendGroup, string>> = {
  normal: 'Normal',
  darken: 'Abdunkeln',
  lighten: 'Aufhellen',
  contrast: 'Kontrast',
  difference: 'Differenz',
  color: 'Farbe',
  stencil: 'Schablone',
  utility: 'Hilfsmittel',
}

/** In the order in which users see them. */
export const BLEND_MODES = [
  { id: 'normal', label: 'Normal', group: 'normal' },
  { id: 'dissolve', label: 'Sprenkeln', group: 'normal' },
  { id: 'dancingDissolve', label: 'Dynamisches Sprenkeln', group: 'normal' },
  { id: 'darken', label: 'Abdunkeln', group: 'darken' },
  { id: 'multiply', label: 'Multiplizieren', group: 'darken' },
  { id: 'colorBurn', label: 'Farbig nachbelichten', group: 'darken' },
  { id: 'classicColorBurn', label: 'Klassisch farbig nachbelichten', group: 'darken' },
  { id: 'linearBurn', label: 'Linear nachbelichten', group: 'darken' },
  { id: 'darkerColor', label: 'Dunklere Farbe', group: 'darken' },
  { id: 'add', label: 'Addieren', group: 'lighten' },
  { id: 'lighten', label: 'Aufhellen', group: 'lighten' },
  { id: 'screen', label: 'Negativ multiplizieren', group: 'lighten' },
  { id: 'colorDodge', label: 'Farbig abwedeln', group: 'lighten' },
  { id: 'classicColorDodge', label: 'Klassisch farbig abwedeln', group: 'lighten' },
  { id: 'linearDodge', label: 'Linear abwedeln', group: 'lighten' },
  { id: 'lighterColor', label: 'Hellere Farbe', group: 'lighten' },
  { id: 'overlay', label: 'Ineinanderkopieren', group: 'contrast' },
  { id: 'softLight', label: 'Weiches Licht', group: 'contrast' },
  { id: 'hardLight', label: 'Hartes Licht', group: 'contrast' },
  { id: 'linearLight', label: 'Lineares Licht', group: 'contrast' },
  { id: 'vividLight', label: 'Strahlendes Licht', group: 'contrast' },
  { id: 'pinLight', label: 'Lichtpunkt', group: 'contrast' },
  { id: 'hardMix', label: 'Hart mischen', group: 'contrast' },
  { id: 'difference', label: 'Differenz', group: 'difference' },
  { id: 'classicDifference', label: 'Klassische Differenz', group: 'difference' },
  { id: 'exclusion', label: 'Ausschluss', group: 'difference' },
  { id: 'subtract', label: 'Subtrahieren', group: 'difference' },
  { id: 'divide', label: 'Dividieren', group: 'difference' },
  { id: 'hue', label: 'Farbton', group: 'color' },
  { id: 'saturation', label: 'Sättigung', group: 'color' },
  { id: 'color', label: 'Farbe', group: 'color' },
  { id: 'luminosity', label: 'Luminanz', group: 'color' },
  { id: 'stencilAlpha', label: 'Schablone Alpha', group: 'stencil' },
  { id: 'stencilLuma', label: 'Schablone Luminanz', group: 'stencil' },
  { id: 'silhouetteAlpha', label: 'Silhouette Alpha', group: 'stencil' },
  { id: 'silhouetteLuma', label: 'Silhouette Luminanz', group: 'stencil' },
  { id: 'alphaAdd', label: 'Alpha addieren', group: 'utility' },
  { id: 'luminescentPremul', label: 'Luminanz vormultiplizieren', group: 'utility' },
] as const satisfies readonly { id: string; label: string; group: BlendGroup }[]

/**
 * This works because the list is declared as const, which keeps each id as a literal. Without that
 * the type would widen to string, and a misspelt mode would pass the compiler.
 */
export type BlendMode = (typeof BLEND_MODES)[number]['id']

/**
 * Takes anything, also undefined or numbers, and compares ids strictly: 'normal' passes, while the
 * label 'Normal' doesn't. Where it returns true, the value can be used as a BlendMode without a
 * cast.
 */
export const isBlendMode = (value: unknown): value is BlendMode => BLEND_MODES.some(({ id }) => id === value)
