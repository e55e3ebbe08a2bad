const GROUPS: Readonly<Record<string, Readonly<Record<string, string>>>> = {
  Standard: { normal: 'Normal' },
  Abdunkeln: { darken: 'Abdunkeln', multiply: 'Multiplizieren', 'color-burn': 'Farbig nachbelichten' },
  Aufhellen: {
    lighten: 'Aufhellen',
    screen: 'Negativ multiplizieren',
    'color-dodge': 'Farbig abwedeln',
    'plus-lighter': 'Addieren',
  },
  Kontrast: { overlay: 'Ineinanderkopieren', 'soft-light': 'Weiches Licht', 'hard-light': 'Hartes Licht' },
  Vergleich: { difference: 'Differenz', exclusion: 'Ausschluss' },
  Farbe: { hue: 'Farbton', saturation: 'Sättigung', color: 'Farbe', luminosity: 'Luminanz' },
}

/** How a clip mixes with what lies below it. */
export const BLEND_MODES = Object.entries(GROUPS).flatMap(([group, modes]) =>
  Object.entries(modes).map(([value, label]) => ({ value, label, group, groupLabel: group })),
)
