import { DRAWN_SHAPES } from './drawings'
import { ORNAMENTS } from './ornaments'
import { SIMPLE_SHAPES } from './simple'
import type { ShapePreset } from './types'

/** Ready-made shapes with their look and, for some, how they may move. */
export const SHAPE_PRESETS: readonly ShapePreset[] = [...SIMPLE_SHAPES, ...DRAWN_SHAPES, ...ORNAMENTS]

/** Their names are English; whoever looks for a star in German finds it too. */
const GERMAN: Readonly<Record<string, string>> = {
  'rect-solid': 'rechteck gefüllt balken',
  'rect-rounded': 'rechteck abgerundet knopf pille',
  'rect-outline': 'rechteck umriss rahmen',
  'circle-solid': 'kreis gefüllt punkt scheibe',
  'circle-outline': 'kreis umriss ring',
  'star-5': 'stern bewertung',
  'polygon-hex': 'sechseck wabe',
  triangle: 'dreieck abspielen',
  'line-horizontal': 'linie strich waagerecht trenner',
  'lower-third-bar': 'bauchbinde balken name',
  'callout-circle': 'kreis hinweis markierung hervorheben',
  'gradient-circle': 'kreis farbverlauf schein licht',
  'particle-dot': 'punkt partikel',
  waveform: 'welle schwingung ton',
  spiral: 'spirale schnecke',
  arrow: 'pfeil richtung',
  'speech-bubble': 'sprechblase dialog',
  heart: 'herz liebe',
  gear: 'zahnrad einstellungen technik',
  cross: 'kreuz plus',
  diamond: 'raute karo',
  'frame-corners': 'ecken rahmen',
  'progress-bar': 'fortschritt balken laden',
  'ring-segment': 'ring bogen kreis diagramm',
  'zigzag-line': 'zickzack linie trenner',
  'bracket-pair': 'klammern',
  'wave-divider': 'welle trenner wasser',
  'check-mark': 'haken häkchen erledigt',
  'concentric-rings': 'ringe kreise radar',
  starburst: 'sonne strahlen stern abzeichen',
  'spiky-circle': 'stern zacken stachel',
  'bloated-square': 'kissen blume quadrat',
  'double-stroke': 'ring doppelt kreis',
}

/** The presets that have every word of a query in their texts. */
export function searchShapePresets(query: string): readonly ShapePreset[] {
  const words = query.toLowerCase().split(/\s+/).filter(Boolean)
  return SHAPE_PRESETS.filter(({ id, name, description }) => {
    const text = `${name} ${description} ${GERMAN[id] ?? ''}`.toLowerCase()
    return words.every((word) => text.includes(word))
  })
}

/** Properties of a shape clip that looks like a preset. */
export function shapePresetProps(preset: ShapePreset): Record<string, unknown> {
  const { shape, fill, stroke, trimPaths, repeater, modifiers, defaultProps } = preset
  const given = Object.entries({ shape, fill, stroke, trimPaths, repeater, modifiers }).filter(
    ([, value]) => value !== undefined,
  )
  return structuredClone({
    ...defaultProps,
    ...Object.fromEntries(given),
    ...(trimPaths && { trimPathsArray: [trimPaths] }),
  })
}

export { PLACED } from './build'
export { gearPathData } from './paths'
export type * from './types'
