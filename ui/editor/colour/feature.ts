import type { AutoExposure } from '@/common/colour'
import { SHAPE_INSPECTOR } from '@/common/panels'
import { clipTypesThatAre } from '@/common/project'
import { type EditorFeature, panel } from '@/ui/editor/features'
import { measureFaces } from './exposure/measureFaces'
import { ScopesPlace, StylesTab } from './parts'
import { LinearLightSection } from './sections/LinearLightSection'

const GRADING = [
  'Farbe farbton sättigung temperatur tönung farbkorrektur grading weißabgleich',
  'Helle belichtung kontrast lichter schatten dynamik',
  'Details vignette verblassen',
  'Automatische Belichtung gesichter',
  'HSL',
  'Farbkurven kurven',
  'LUT',
  'Looks',
  'Farbräder tiefen mitten lichter',
  'Farbton-Kurven',
  'HSL-Sekundär',
  'Farbabgleich abgleich referenz',
]

const STYLES = [
  { id: 'grading', words: GRADING, Section: StylesTab },
  { id: 'wholeProject', words: 'ganzes projekt', ofProject: true, Section: LinearLightSection },
] as const

export const colourFeature: EditorFeature = {
  id: 'colour',
  sections: STYLES.flatMap((section) => [
    { ...section, category: 'video', tab: 'styles', clipTypes: clipTypesThatAre('graded') },
    { ...section, category: SHAPE_INSPECTOR, tab: 'styles' },
  ]),
  measureAnew({ props }, clip, project) {
    const { enabled, faces } = (props?.autoExposure ?? {}) as Partial<AutoExposure>
    return enabled && faces ? measureFaces(clip, project) : undefined
  },
  panels: [panel({ key: 'scopes', slot: 'upper', load: async () => ScopesPlace })],
}
